import { shareKinds } from '../../records/share'
import type { Fixture, Rights } from '../testing/rights'

/** The owner's request for a folder of some other author. */
const request = ({ context, owner }: Fixture) => ({ Askwhat: shareKinds.receive, Userid: owner.ID, Cid: context.tables.users.insert({ Username: 'wang' }), Title: '古诗' })
const own = (fixture: Fixture) => fixture.context.tables.shares.insert(request(fixture))

export default {
  //                     guest student author    administrator
  'share/getshares':     ['no', 'own', 'own',    'all', (fixture) => ({ body: { id: own(fixture) } })],
  'share/getshare':      ['no', 'own', 'family', 'all', (fixture) => ({ body: { ID: own(fixture) } })],
  'share/getsharetrees': ['no', 'own', 'family', 'all', (fixture) => (own(fixture), { query: { userid: fixture.owner.ID } })],
  'share/insertshare':   ['no', 'own', 'family', 'all', (fixture) => ({ body: { askwhat: shareKinds.receive, userid: fixture.owner.ID, cid: request(fixture).Cid, usernamec: 'wang', title: '古诗' } })],
  'share/updateshare':   ['no', 'own', 'family', 'all', (fixture) => ({ query: { id0: own(fixture) }, body: { content: '谢谢' } })],
  'share/deleteshare':   ['no', 'own', 'family', 'all', (fixture) => ({ body: { id: own(fixture) } })],
  'share/deleteshares':  ['no', 'own', 'family', 'all', (fixture) => ({ body: [own(fixture)] })],
} satisfies Rights
