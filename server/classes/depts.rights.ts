import { membership } from '../access/classes'
import type { Fixture, Rights } from '../testing/rights'

/** A class with a stock, which the owner runs. */
function own({ context: { tables }, owner }: Fixture) {
  const Deptid = tables.depts.insert({ Pid: tables.depts.insert({ Title: '学校' }), Title: '一班', Aipic: 9 })
  tables.deptmasters.insert({ Deptid, Userid: owner.ID })
  return Deptid
}
const inQuery = (fixture: Fixture) => ({ query: { deptid: own(fixture) } })

function handOut(fixture: Fixture) {
  const { users, shares } = fixture.context.tables
  const [Deptid, Userid] = [own(fixture), users.insert({})]
  shares.insert({ ...membership, Deptid, Userid })
  return { body: { id: Userid, aipic: 1 }, query: { fromdeptid: Deptid } }
}

export default {
  //                        guest student author administrator
  'dept/getdepts':         ['no', 'no',  'own', 'all', (fixture) => (own(fixture), {})],
  'dept/getdept':          ['no', 'all', 'all', 'all', ({ context }) => (context.tables.depts.insert({ Code: 'a1' }), { body: { code: 'a1' } })],
  'dept/getmasters':       ['no', 'no',  'own', 'all', inQuery],
  'dept/getmasterdept':    ['no', 'no',  'own', 'all', inQuery],
  'dept/getdeptmember':    ['no', 'no',  'own', 'all', inQuery],
  'dept/insertdept':       ['no', 'no',  'own', 'all', (fixture) => ({ body: { pid: own(fixture), title: '一组' } })],
  'dept/updatedept':       ['no', 'no',  'own', 'all', (fixture) => ({ query: { id0: own(fixture) }, body: { title: '二班' } })],
  'dept/deletedept':       ['no', 'no',  'own', 'all', (fixture) => ({ body: { id: own(fixture) } })],
  'dept/updatedeptmaster': ['no', 'no',  'own', 'all', (fixture) => ({ body: { id: own(fixture), masterids: '' } })],
  'dept/adduserresource':  ['no', 'no',  'own', 'all', handOut],
} satisfies Rights
