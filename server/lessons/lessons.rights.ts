import type { Rights, Fixture } from '../testing/rights'
import { newItem, newLesson } from './itemTree'

/** A lesson of the owner's with a voice, a page and an element on it. */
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
const page = file([{ ID: 5, Title: '二', itemvs: [] }])

export default {
  //                                     guest student   author    administrator
  'lesson/getlessons':                  ['no', 'own',    'own',    'all', (scene) => ({ body: { id: own(scene).lesson } })],
  'lesson/getlesson':                   ['no', 'own',    'own',    'all', (scene) => ({ body: { id: own(scene).lesson } })],
  'lesson/getcomponents':               ['no', 'no',     'own',    'own', (scene) => (own(scene), {})],
  'lesson/insertlesson':                ['no', 'no',     'all',    'all', () => ({ body: { title: '秋' } })],
  'lesson/updatelesson':                ['no', 'no',     'own',    'all', (scene) => ({ body: { title: '秋' }, query: { id0: own(scene).lesson } })],
  'lesson/movelesson':                  ['no', 'no',     'own',    'all', (scene) => ({ body: [own(scene).lesson], query: { tid: 0 } })],
  'lesson/copylesson':                  ['no', 'no',     'own',    'all', (scene) => ({ body: [own(scene).lesson], query: { tid: 0 } })],
  'lesson/deletelessons':               ['no', 'no',     'own',    'all', (scene) => ({ body: [own(scene).lesson] })],
  'lesson/downloadlesson':              ['no', 'no',     'own',    'all', (scene) => ({ body: [own(scene).lesson] })],
  'lesson/uploadlesson':                ['no', 'no',     'all',    'all', () => ({ form: { tid: 0, file: file([{ Title: '秋', Type: 2 }]) } })],

  'lesson/getitems':                    ['no', 'own',    'own',    'all', (scene) => ({ body: { id: own(scene).element } })],
  'lesson/insertitem':                  ['no', 'no',     'own',    'all', (scene) => ({ body: { lid: own(scene).lesson, title: '二' } })],
  'lesson/updateitem':                  ['no', 'no',     'own',    'all', (scene) => ({ body: { title: '二' }, query: { id0: own(scene).element } })],
  'lesson/deleteitems':                 ['no', 'no',     'own',    'all', (scene) => ({ body: [own(scene).page] })],
  'lesson/deleteitem0s':                ['no', 'no',     'own',    'all', (scene) => ({ body: [own(scene).page] })],
  'lesson/copyitem':                    ['no', 'no',     'own',    'all', (scene) => {
    const { lesson, page } = own(scene)
    return { body: [page], query: { lessonid: lesson, seq: 0 } }
  }],
  'lesson/copyitem0':                   ['no', 'no',     'own',    'all', (scene) => {
    const { page, element } = own(scene)
    return { body: [element], query: { itemid: page, seq: 0 } }
  }],
  'lesson/downloaditem':                ['no', 'no',     'own',    'all', (scene) => ({ body: [own(scene).page] })],
  'lesson/downloaditem0':               ['no', 'no',     'own',    'all', (scene) => ({ body: [own(scene).element] })],
  'lesson/uploaditem':                  ['no', 'no',     'own',    'all', (scene) => ({ query: { lessonid: own(scene).lesson, seq: 0 }, form: { file: page } })],
  'lesson/uploaditem0':                 ['no', 'no',     'own',    'all', (scene) => ({ query: { itemid: own(scene).page, seq: 0 }, form: { file: page } })],

  'lesson/updateitemall':               ['no', 'no',     'own',    'all', (scene) => ({ body: { pid: 0, bgheight: 100 }, query: { ids: own(scene).page } })],
  'lesson/updateitemseq':               ['no', 'no',     'own',    'all', (scene) => ({ query: { itemid: own(scene).page, seqfrom: 0, seqto: 10, seq1: 0, seq2: 0 } })],
  'lesson/updateitemdid':               ['no', 'no',     'own',    'all', (scene) => ({ body: { id: 1, pid: own(scene).page, did: '' } })],
  'lesson/createitem0':                 ['no', 'no',     'own',    'all', (scene) => ({ body: [own(scene).page], query: { fromwhat: 'item' } })],
  'item/additems':                      ['no', 'no',     'own',    'all', (scene) => {
    const { lesson, page } = own(scene)
    return { body: { title: ['二'] }, query: { lid: lesson, pid: page } }
  }],
  'item/updateitem0positions':          ['no', 'no',     'own',    'all', (scene) => ({ body: [{ id: own(scene).element, left0: 5 }] })],
  'item/updatestaytimes':               ['no', 'no',     'no',     'all', (scene) => ({ body: [own(scene).page], query: { staytime: 5, what: 'item' } })],

  'lesson/getlessonitemtitles':         ['no', 'own',    'own',    'all', (scene) => ({ body: { lid: own(scene).lesson } })],
  'lesson/getlessonitem0titles':        ['no', 'own',    'own',    'all', (scene) => ({ body: { lid: own(scene).lesson } })],
  'lesson/getlessonitems':              ['no', 'own',    'own',    'all', (scene) => ({ query: { lid: own(scene).lesson } })],
  'lesson/getlessonvoiceids':           ['no', 'own',    'own',    'all', (scene) => ({ query: { lid: own(scene).lesson } })],
  'lesson/deletelessonvoiceid':         ['no', 'no',     'own',    'all', (scene) => ({ query: { lid: own(scene).lesson, voiceid: 7 } })],

  'lessonaudio/getlessonaudios':        ['no', 'own',    'own',    'all', (scene) => ({ body: { lessonid: own(scene).lesson } })],
  'lessonaudio/insertlessonaudio':      ['no', 'no',     'own',    'all', (scene) => ({ body: { lessonid: own(scene).lesson, title: '爸爸' } })],
  'lessonaudio/updatelessonaudio':      ['no', 'no',     'own',    'all', (scene) => ({ body: { id: own(scene).voice, title: '爸爸' } })],
  'lessonaudio/deletelessonaudio':      ['no', 'no',     'own',    'all', (scene) => ({ body: { id: own(scene).voice } })],
  'lessonaudio/setdefaultlessonaudio':  ['no', 'no',     'own',    'all', (scene) => ({ body: { id: own(scene).voice } })],

  'template/gettemplates':              ['no', 'own',    'own',    'own', ({ context, owner }) => (context.tables.templates.insert({ Cid: owner.ID, Type: 1 }), { body: { type: 1 } })],
  'template/updatetemplate':            ['no', 'all',    'all',    'all', () => ({ body: { type: 1, title: '红' } })],

  'lesson/getresults':                  ['no', 'own',    'family', 'all', (scene) => (result(scene), { body: { userid: scene.owner.ID } })],
  'lesson/insertresult':                ['no', 'own',    'own',    'all', (scene) => ({ body: { lessonid: own(scene).lesson, result: '[]' } })],
  'lesson/deleteresult':                ['no', 'own',    'family', 'all', (scene) => ({ body: { id: result(scene) } })],
  'lesson/deleteresults':               ['no', 'own',    'family', 'all', (scene) => ({ body: [result(scene)] })],
  'lessonstep/getrunlessonstep':        ['all', 'all',   'all',    'all'],
  'selectcartoon/getrunselectcartoons': ['no', 'no',     'no',     'no'],
} satisfies Rights
