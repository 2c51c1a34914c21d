import type { Fixture, Rights } from '../testing/rights'

const timbre = ({ context, owner }: Fixture) => context.tables.timbres.insert({ Cid: owner.ID, Userid: owner.ID })

function training(fixture: Fixture) {
  const timbreid = timbre(fixture)
  const id = fixture.context.tables.audios.insert({ Timbreid: timbreid })
  return { query: { timbreid }, body: { id }, expectedRefusal: '没有设置声音复刻服务，请联系管理员！' }
}

export default {
  //                        guest  student author  administrator
  'timbre/gettimbres':     ['no',  'own',  'own',  'all', (fixture) => ({ body: { id: timbre(fixture), userid: fixture.owner.ID } })],
  'timbre/inserttimbre':   ['no',  'all',  'all',  'all', () => ({ body: { title: '我的声音' } })],
  'timbre/updatetimbre':   ['no',  'own',  'own',  'all', (fixture) => ({ query: { id0: timbre(fixture) }, body: { title: '我的声音' } })],
  'timbre/deletetimbre':   ['no',  'own',  'own',  'all', (fixture) => ({ body: { id: timbre(fixture) } })],
  'timbre/deletetimbres':  ['no',  'own',  'own',  'all', (fixture) => ({ body: [timbre(fixture)] })],
  'timbre/traintimbre':    ['no',  'own',  'own',  'all', training],
} satisfies Rights
