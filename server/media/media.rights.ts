import { audioFolders, pictureFolders } from '../../records/folders'
import { rootOf } from '../access/folders'
import type { Rights, Fixture } from '../testing/rights'

const { perlspictreeID } = pictureFolders
const { perlsautreeID, perautreeID } = audioFolders

/** Records that belong to somebody, and to no slot. */
const picture = ({ context, owner }: Fixture, fields = {}) =>
  context.tables.pictures.insert({ Tid: perlspictreeID, Cid: owner.ID, ...fields })
const sound = ({ context, owner }: Fixture) => context.tables.audios.insert({ Tid: perlsautreeID, Cid: owner.ID })
const lesson = ({ context, owner }: Fixture) => context.tables.lessons.insert({ Cid: owner.ID, Type: 7 })
const folder = ({ context }: Fixture) => context.tables.pictrees.insert({ ID: 100, Title: '动物' })
const soundFolder = ({ context }: Fixture) => context.tables.autrees.insert({ ID: 100, Title: '儿歌' })

const png = new Blob([Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')])
const wav = new Blob([Buffer.from('UklGRiYAAABXQVZFZm10IBAAAAABAAEAQB8AAIA+AAACABAAZGF0YQIAAAAAAA==', 'base64')])
const vtt = new Blob(['WEBVTT\n\n00:00.000 --> 00:01.000\n你好\n'])
const lessons = ({ context, owner }: Fixture) => ({
  classify: rootOf(context, owner.ID, 'Usertree'),
  lessons: JSON.stringify([{ Title: '春', Pagefrom: 1, Pageto: 1 }]),
})
const noFile = '未获取到文件！'

export default {
  //                        guest  student author  administrator
  'pic/getpictures':       ['no',  'own',  'own',  'all', (scene) => (picture(scene), { form: { tid: perlspictreeID } })],
  'pic/getpicinfo':        ['no',  'all',  'all',  'all'],
  'pic/getlinks':          ['no',  'all',  'all',  'all'],
  'pic/updatepicture':     ['no',  'own',  'own',  'all', (scene) => ({ query: { id0: picture(scene) }, body: { title: '春' } })],
  'pic/deletepicture':     ['no',  'own',  'own',  'all', (scene) => ({ body: { id: picture(scene) } })],
  'pic/copypicture':       ['no',  'own',  'own',  'all', (scene) => ({ query: { sourceid: picture(scene) }, body: [picture(scene)] })],
  'pic/linkpicture':       ['no',  'own',  'own',  'all', (scene) => ({ query: { sourceid: picture(scene) }, body: [picture(scene)] })],
  'pic/uploadpicture':     ['no',  'own',  'own',  'all', (scene) => ({ form: { ids: picture(scene), file: png } })],
  'pic/uploadpictures':    ['no',  'own',  'own',  'all', ({ context, owner }) => ({ form: { bbsid: context.tables.bbss.insert({ Cid: owner.ID }), file: png } })],
  'pic/updatepic':         ['no',  'own',  'own',  'all', (scene) => ({ form: { id: picture(scene), file: png } })],
  'pic/getpictrees':       ['no',  'all',  'all',  'all', (scene) => (folder(scene), { body: { id: 0 } })],
  'pic/insertpictree':     ['no',  'no',   'no',   'all', () => ({ body: { pid: 0, title: '动物' } })],
  'pic/updatepictree':     ['no',  'no',   'no',   'all', (scene) => ({ query: { id0: folder(scene) }, body: { pid: 0, title: '植物' } })],
  'pic/deletepictree':     ['no',  'no',   'no',   'all', (scene) => ({ body: { id: folder(scene) } })],

  'au/getaudios':          ['no',  'own',  'own',  'all', (scene) => (sound(scene), { body: { tid: perlsautreeID } })],
  'pic/getaudios':         ['no',  'own',  'own',  'own', ({ context, owner }) => (context.tables.audios.insert({ Tid: perautreeID, Userid: owner.ID }), {})],
  'au/insertaudio':        ['no',  'no',   'no',   'all', () => ({ body: { tid: 4, title: '儿歌' } })],
  'au/updateaudio':        ['no',  'own',  'own',  'all', (scene) => ({ query: { id0: sound(scene) }, body: { title: '春' } })],
  'au/deleteaudio':        ['no',  'own',  'own',  'all', (scene) => ({ body: { id: sound(scene) } })],
  'au/deleteaudios':       ['no',  'own',  'own',  'all', (scene) => ({ body: [sound(scene)] })],
  'au/copyaudio':          ['no',  'own',  'own',  'all', (scene) => ({ body: { picid: picture(scene, { Type: 3 }), auid: sound(scene) } })],
  'au/copyaudio0':         ['no',  'own',  'own',  'all', (scene) => ({ query: { tid: 5 }, body: [sound(scene)] })],
  'au/copyaudio1':         ['no',  'own',  'own',  'all', (scene) => ({ query: { sourceid: sound(scene), targetid: sound(scene) } })],
  'au/uploadaudio':        ['no',  'own',  'own',  'all', (scene) => ({ form: { id: sound(scene), file: wav } })],
  'au/uploadaudios':       ['no',  'all',  'all',  'all', () => ({ form: { tid: 5, file: wav } })],
  'au/getautrees':         ['no',  'all',  'all',  'all', (scene) => (soundFolder(scene), { body: { id: 0 } })],
  'au/insertautree':       ['no',  'no',   'no',   'all', () => ({ body: { pid: 0, title: '儿歌' } })],
  'au/updateautree':       ['no',  'no',   'no',   'all', (scene) => ({ query: { id0: soundFolder(scene) }, body: { pid: 0, title: '童谣' } })],
  'au/deleteautree':       ['no',  'no',   'no',   'all', (scene) => ({ body: { id: soundFolder(scene) } })],

  'au/getaudioset':        ['no',  'all',  'all',  'all'],
  'au/updateaudioset':     ['no',  'all',  'all',  'all', () => ({ body: { speed: 6 } })],
  'au/makeaudio':          ['no',  'no',   'own',  'all', (scene) => ({ body: { id: sound(scene) }, says: '请填写内容！' })],
  'au/testaudio':          ['no',  'no',   'all',  'all', () => ({ says: '请填写内容！' })],
  'au/updatepspeedm':      ['no',  'no',   'own',  'all', (scene) => ({ query: { forwhat: 'lesson', lessonid: lesson(scene), pointspeed: 20 } })],

  'item/uploadvtfile':     ['no',  'no',   'own',  'all', (scene) => ({ form: { itid: scene.context.tables.items.insert({ Lid: lesson(scene) }), file: vtt } })],
  'item/uploadpictures':   ['no',  'no',   'own',  'all', (scene) => ({ form: { lid: lesson(scene), file: png } })],
  'item/uploadpdf':        ['no',  'no',   'own',  'all', (scene) => ({ form: { lid: lesson(scene) }, says: noFile })],
  'item/uploadpdf1':       ['no',  'no',   'own',  'all', (scene) => ({ form: { lid: lesson(scene) }, says: noFile })],
  'item/uploadppt':        ['no',  'no',   'own',  'all', (scene) => ({ form: { lid: lesson(scene) }, says: noFile })],
  'item/uploadppt1':       ['no',  'no',   'own',  'all', (scene) => ({ form: { lid: lesson(scene) }, says: noFile })],
  'lesson/uploadpdf':     ['no',  'no',   'own',  'all', (scene) => ({ form: lessons(scene), says: noFile })],
  'lesson/uploadpdf1':    ['no',  'no',   'own',  'all', (scene) => ({ form: lessons(scene), says: noFile })],
  'lesson/uploadppt':     ['no',  'no',   'own',  'all', (scene) => ({ form: lessons(scene), says: noFile })],
  'lesson/uploadppt1':    ['no',  'no',   'own',  'all', (scene) => ({ form: lessons(scene), says: noFile })],
} satisfies Rights
