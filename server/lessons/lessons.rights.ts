import { lessonTypes } from '../../records/lesson'
import { templateKinds } from '../../records/template'
import type { Rights, Fixture } from '../testing/rights'
import { newItem, newLesson } from './itemTree'

/** Creates a lesson of the owner's with a voice version, a page and an element on it. */
function own({ context, owner }: Fixture) {
  const author = { ...owner, device: 0 }
  const lesson = newLesson(context, author, { Title: '春', Voiceids: '7' })
  const page = newItem(context, author, { Lid: lesson, Title: '一' })
  const element = newItem(context, author, { Lid: lesson, Pid: page, Title: '花' })
  return { lesson, page, element, voice: context.tables.lessonaudios.insert({ Lessonid: lesson, Title: '妈妈' }) }
}
const result = ({ context, owner }: Fixture) =>
  context.tables.results.insert({ Userid: owner.ID, Lessonid: newLesson(context, { ...owner, device: 0 }, {}), Result: '[]' })

const file = (records: object[]) => new Blob([JSON.stringify(records)])
const pageFile = file([{ ID: 5, Title: '二', itemvs: [] }])

export default {
  //                                     guest student   author    administrator
  'lesson/getlessons':                  ['no', 'own',    'own',    'all', (fixture) => ({ body: { id: own(fixture).lesson } })],
  'lesson/getlesson':                   ['no', 'own',    'own',    'all', (fixture) => ({ body: { id: own(fixture).lesson } })],
  'lesson/getcomponents':               ['no', 'no',     'own',    'own', (fixture) => (own(fixture), {})],
  'lesson/insertlesson':                ['no', 'no',     'all',    'all', () => ({ body: { title: '秋' } })],
  'lesson/updatelesson':                ['no', 'no',     'own',    'all', (fixture) => ({ body: { title: '秋' }, query: { id0: own(fixture).lesson } })],
  'lesson/movelesson':                  ['no', 'no',     'own',    'all', (fixture) => ({ body: [own(fixture).lesson], query: { tid: 0 } })],
  'lesson/copylesson':                  ['no', 'no',     'own',    'all', (fixture) => ({ body: [own(fixture).lesson], query: { tid: 0 } })],
  'lesson/deletelessons':               ['no', 'no',     'own',    'all', (fixture) => ({ body: [own(fixture).lesson] })],
  'lesson/downloadlesson':              ['no', 'no',     'own',    'all', (fixture) => ({ body: [own(fixture).lesson] })],
  'lesson/uploadlesson':                ['no', 'no',     'all',    'all', () => ({ form: { tid: 0, file: file([{ Title: '秋', Type: lessonTypes.combined }]) } })],

  'lesson/getitems':                    ['no', 'own',    'own',    'all', (fixture) => ({ body: { id: own(fixture).element } })],
  'lesson/insertitem':                  ['no', 'no',     'own',    'all', (fixture) => ({ body: { lid: own(fixture).lesson, title: '二' } })],
  'lesson/updateitem':                  ['no', 'no',     'own',    'all', (fixture) => ({ body: { title: '二' }, query: { id0: own(fixture).element } })],
  'lesson/deleteitems':                 ['no', 'no',     'own',    'all', (fixture) => ({ body: [own(fixture).page] })],
  'lesson/deleteitem0s':                ['no', 'no',     'own',    'all', (fixture) => ({ body: [own(fixture).page] })],
  'lesson/copyitem':                    ['no', 'no',     'own',    'all', (fixture) => {
    const { lesson, page } = own(fixture)
    return { body: [page], query: { lessonid: lesson, seq: 0 } }
  }],
  'lesson/copyitem0':                   ['no', 'no',     'own',    'all', (fixture) => {
    const { page, element } = own(fixture)
    return { body: [element], query: { itemid: page, seq: 0 } }
  }],
  'lesson/downloaditem':                ['no', 'no',     'own',    'all', (fixture) => ({ body: [own(fixture).page] })],
  'lesson/downloaditem0':               ['no', 'no',     'own',    'all', (fixture) => ({ body: [own(fixture).element] })],
  'lesson/uploaditem':                  ['no', 'no',     'own',    'all', (fixture) => ({ query: { lessonid: own(fixture).lesson, seq: 0 }, form: { file: pageFile } })],
  'lesson/uploaditem0':                 ['no', 'no',     'own',    'all', (fixture) => ({ query: { itemid: own(fixture).page, seq: 0 }, form: { file: pageFile } })],

  'lesson/updateitemall':               ['no', 'no',     'own',    'all', (fixture) => ({ body: { pid: 0, bgheight: 100 }, query: { ids: own(fixture).page } })],
  'lesson/updateitemseq':               ['no', 'no',     'own',    'all', (fixture) => ({ query: { itemid: own(fixture).page, seqfrom: 0, seqto: 10, seq1: 0, seq2: 0 } })],
  'lesson/updateitemdid':               ['no', 'no',     'own',    'all', (fixture) => ({ body: { id: 1, pid: own(fixture).page, did: '' } })],
  'lesson/createitem0':                 ['no', 'no',     'own',    'all', (fixture) => ({ body: [own(fixture).page], query: { fromwhat: 'item' } })],
  'item/additems':                      ['no', 'no',     'own',    'all', (fixture) => {
    const { lesson, page } = own(fixture)
    return { body: { title: ['二'] }, query: { lid: lesson, pid: page } }
  }],
  'item/updateitem0positions':          ['no', 'no',     'own',    'all', (fixture) => ({ body: [{ id: own(fixture).element, left0: 5 }] })],
  'item/updatestaytimes':               ['no', 'no',     'no',     'all', (fixture) => ({ body: [own(fixture).page], query: { staytime: 5, what: 'item' } })],

  'lesson/getlessonitemtitles':         ['no', 'own',    'own',    'all', (fixture) => ({ body: { lid: own(fixture).lesson } })],
  'lesson/getlessonitem0titles':        ['no', 'own',    'own',    'all', (fixture) => ({ body: { lid: own(fixture).lesson } })],
  'lesson/getlessonitems':              ['no', 'own',    'own',    'all', (fixture) => ({ query: { lid: own(fixture).lesson } })],
  'lesson/getlessonvoiceids':           ['no', 'own',    'own',    'all', (fixture) => ({ query: { lid: own(fixture).lesson } })],
  'lesson/deletelessonvoiceid':         ['no', 'no',     'own',    'all', (fixture) => ({ query: { lid: own(fixture).lesson, voiceid: 7 } })],

  'lessonaudio/getlessonaudios':        ['no', 'own',    'own',    'all', (fixture) => ({ body: { lessonid: own(fixture).lesson } })],
  'lessonaudio/insertlessonaudio':      ['no', 'no',     'own',    'all', (fixture) => ({ body: { lessonid: own(fixture).lesson, title: '爸爸' } })],
  'lessonaudio/updatelessonaudio':      ['no', 'no',     'own',    'all', (fixture) => ({ body: { id: own(fixture).voice, title: '爸爸' } })],
  'lessonaudio/deletelessonaudio':      ['no', 'no',     'own',    'all', (fixture) => ({ body: { id: own(fixture).voice } })],
  'lessonaudio/setdefaultlessonaudio':  ['no', 'no',     'own',    'all', (fixture) => ({ body: { id: own(fixture).voice } })],

  'template/gettemplates':              ['no', 'own',    'own',    'own', ({ context, owner }) => (context.tables.templates.insert({ Cid: owner.ID, Type: templateKinds.lesson }), { body: { type: templateKinds.lesson } })],
  'template/updatetemplate':            ['no', 'all',    'all',    'all', () => ({ body: { type: templateKinds.lesson, title: '红' } })],

  'lesson/getdeletioneffects':          ['no', 'no',     'own',    'all', (fixture) => ({ body: [own(fixture).lesson] })],
  'lesson/getresults':                  ['no', 'own',    'family', 'all', (fixture) => (result(fixture), { body: { userid: fixture.owner.ID } })],
  'lesson/getresultlesson':             ['no', 'own',    'family', 'all', (fixture) => {
    const lessonid = own(fixture).lesson
    fixture.context.tables.results.insert({ Userid: fixture.owner.ID, Lessonid: lessonid, Result: '[]' })
    return { body: { userid: fixture.owner.ID, lessonid } }
  }],
  'lesson/insertresult':                ['no', 'own',    'own',    'all', (fixture) => ({ body: { lessonid: own(fixture).lesson, result: '[]' } })],
  'lesson/deleteresult':                ['no', 'own',    'family', 'all', (fixture) => ({ body: { id: result(fixture) } })],
  'lesson/deleteresults':               ['no', 'own',    'family', 'all', (fixture) => ({ body: [result(fixture)] })],
  'lessonstep/getrunlessonstep':        ['all', 'all',   'all',    'all'],
} satisfies Rights
