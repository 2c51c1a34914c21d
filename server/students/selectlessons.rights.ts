import type { ServerContext } from '../db/context'
import type { Person, Rights } from '../testing/rights'
import { feeKinds } from '../../records/lesson'

/** A lesson in a folder of the owner's. */
function assign({ context, owner }: { context: ServerContext; owner: Person }) {
  const { lessons, selectlessons } = context.tables
  const lesson = lessons.insert({ Title: '春', Cid: owner.ID, Feeid: feeKinds.public })
  return { lesson, row: selectlessons.insert({ Userid: owner.ID, Lessonid: lesson }) }
}

export default {
  //                                  guest student author    administrator
  'share/getsharetrees1':             ['no', 'own', 'family', 'all', ({ owner }) => ({ query: { userid: owner.ID } })],
  'selectlesson/getselectlessons':    ['no', 'own', 'family', 'all', (fixture) => (assign(fixture), { body: { userid: fixture.owner.ID } })],
  'selectlesson/getselectlesson':     ['no', 'own', 'family', 'all', (fixture) => ({ body: { id: assign(fixture).row } })],
  'selectlesson/updateselectlesson':  ['no', 'no',  'family', 'all', (fixture) => ({ body: { itemids: '1' }, query: { id0: assign(fixture).row } })],
  'selectlesson/insertselectlesson':  ['no', 'no',  'family', 'all', (fixture) => ({ body: { userid: fixture.owner.ID, ids: assign(fixture).lesson } })],
  'selectlesson/moveselectlesson':    ['no', 'no',  'family', 'all', (fixture) => ({ body: { userid: fixture.owner.ID, ids: assign(fixture).lesson } })],
  'selectlesson/deleteselectlessons': ['no', 'no',  'family', 'all', (fixture) => ({ body: [assign(fixture).row] })],
} satisfies Rights
