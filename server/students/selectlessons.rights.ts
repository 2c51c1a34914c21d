import type { ServerContext } from '../db/context'
import type { Person, Rights } from '../testing/rights'

/** A lesson in a folder of the owner's. */
function given({ context, owner }: { context: ServerContext; owner: Person }) {
  const { lessons, selectlessons } = context.tables
  const lesson = lessons.insert({ title: '春', cid: owner.ID, feeid: 1 })
  return { lesson, row: selectlessons.insert({ userid: owner.ID, lessonid: lesson }) }
}

export default {
  //                                  guest student author    administrator
  'share/getsharetrees1':             ['no', 'own', 'family', 'all', ({ owner }) => ({ query: { userid: owner.ID } })],
  'selectlesson/getselectlessons':    ['no', 'own', 'family', 'all', (scene) => (given(scene), { body: { userid: scene.owner.ID } })],
  'selectlesson/insertselectlesson':  ['no', 'no',  'family', 'all', (scene) => ({ body: { userid: scene.owner.ID, ids: given(scene).lesson } })],
  'selectlesson/moveselectlesson':    ['no', 'no',  'family', 'all', (scene) => ({ body: { userid: scene.owner.ID, ids: given(scene).lesson } })],
  'selectlesson/deleteselectlessons': ['no', 'no',  'family', 'all', (scene) => ({ body: [given(scene).row] })],
} satisfies Rights
