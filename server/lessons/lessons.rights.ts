import type { House } from '../app'
import type { Person, Rights } from '../rights'
import { newItem, newLesson } from './parts'

/** A lesson of the owner's with a page and an element on it. */
function own({ house, owner }: { house: House; owner: Person }) {
  const author = { ...owner, device: 0 }
  const lesson = newLesson(house, author, { Title: '春' })
  const page = newItem(house, author, { Lid: lesson, Title: '一' })
  return { lesson, page, element: newItem(house, author, { Lid: lesson, Pid: page, Title: '花' }) }
}

export default {
  //                       guest student author administrator
  'lesson/getlessons':    ['no', 'own', 'own', 'all', (scene) => ({ body: { id: own(scene).lesson } })],
  'lesson/getlesson':     ['no', 'own', 'own', 'all', (scene) => ({ body: { id: own(scene).lesson } })],
  'lesson/getcomponents': ['no', 'no',  'own', 'own', (scene) => (own(scene), {})],
  'lesson/insertlesson':  ['no', 'no',  'all', 'all', () => ({ body: { title: '秋' } })],
  'lesson/updatelesson':  ['no', 'no',  'own', 'all', (scene) => ({ body: { title: '秋' }, query: { id0: own(scene).lesson } })],
  'lesson/movelesson':    ['no', 'no',  'own', 'all', (scene) => ({ body: [own(scene).lesson], query: { tid: 0 } })],
  'lesson/copylesson':    ['no', 'no',  'own', 'all', (scene) => ({ body: [own(scene).lesson], query: { tid: 0 } })],
  'lesson/deletelessons': ['no', 'no',  'own', 'all', (scene) => ({ body: [own(scene).lesson] })],
  'lesson/getitems':      ['no', 'own', 'own', 'all', (scene) => ({ body: { id: own(scene).element } })],
  'lesson/insertitem':    ['no', 'no',  'own', 'all', (scene) => ({ body: { lid: own(scene).lesson, title: '二' } })],
  'lesson/updateitem':    ['no', 'no',  'own', 'all', (scene) => ({ body: { title: '二' }, query: { id0: own(scene).element } })],
  'lesson/deleteitems':   ['no', 'no',  'own', 'all', (scene) => ({ body: [own(scene).page] })],
  'lesson/deleteitem0s':  ['no', 'no',  'own', 'all', (scene) => ({ body: [own(scene).page] })],
  'lesson/copyitem':      ['no', 'no',  'own', 'all', (scene) => {
    const { lesson, page } = own(scene)
    return { body: [page], query: { lessonid: lesson, seq: 0 } }
  }],
  'lesson/copyitem0':     ['no', 'no',  'own', 'all', (scene) => {
    const { page, element } = own(scene)
    return { body: [element], query: { itemid: page, seq: 0 } }
  }],
} satisfies Rights
