import { lessonTypes } from '../../records/lesson'
import { rootOf } from '../db/folderTrees'
import type { Rights, Fixture } from '../testing/rights'

const lesson = ({ context, owner }: Fixture) => context.tables.lessons.insert({ Cid: owner.ID, Type: lessonTypes.pages })
const lessons = ({ context, owner }: Fixture) => ({
  classify: rootOf(context, owner.ID, 'Usertree'),
  lessons: JSON.stringify([{ Title: '春', Pagefrom: 1, Pageto: 1 }]),
})
const noFile = '未获取到文件！'
const png = new Blob([Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')])

export default {
  //                        guest  student author  administrator
  'item/uploadpictures':   ['no',  'no',   'own',  'all', (fixture) => ({ form: { lid: lesson(fixture), file: png } })],
  'item/uploadpdf':        ['no',  'no',   'own',  'all', (fixture) => ({ form: { lid: lesson(fixture) }, expectedRefusal: noFile })],
  'item/uploadpdf1':       ['no',  'no',   'own',  'all', (fixture) => ({ form: { lid: lesson(fixture) }, expectedRefusal: noFile })],
  'item/uploadppt':        ['no',  'no',   'own',  'all', (fixture) => ({ form: { lid: lesson(fixture) }, expectedRefusal: noFile })],
  'item/uploadppt1':       ['no',  'no',   'own',  'all', (fixture) => ({ form: { lid: lesson(fixture) }, expectedRefusal: noFile })],
  'lesson/uploadpdf':      ['no',  'no',   'own',  'all', (fixture) => ({ form: lessons(fixture), expectedRefusal: noFile })],
  'lesson/uploadpdf1':     ['no',  'no',   'own',  'all', (fixture) => ({ form: lessons(fixture), expectedRefusal: noFile })],
  'lesson/uploadppt':      ['no',  'no',   'own',  'all', (fixture) => ({ form: lessons(fixture), expectedRefusal: noFile })],
  'lesson/uploadppt1':     ['no',  'no',   'own',  'all', (fixture) => ({ form: lessons(fixture), expectedRefusal: noFile })],
} satisfies Rights
