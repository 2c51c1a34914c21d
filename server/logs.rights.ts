import type { Rights, Scene } from './rights'

const id = ({ house }: Scene) => house.tables.logs.insert({})

export default {
  //                      guest  student author administrator
  testnet:               ['all', 'all', 'all', 'all'],
  'log/insertlessonlog': ['all', 'all', 'all', 'all'],
  'log/getlogs':         ['no',  'no',  'no',  'all', ({ house }) => (house.tables.logs.insert({}), {})],
  'log/getlogvs':        ['no',  'no',  'no',  'all', ({ house }) => (house.tables.logs.insert({ Played: 1 }), {})],
  'log/insertlog':       ['no',  'no',  'no',  'all'],
  'log/updatelog':       ['no',  'no',  'no',  'all', (scene) => ({ query: { id0: id(scene) } })],
  'log/deletelog':       ['no',  'no',  'no',  'all', (scene) => ({ body: { id: id(scene) } })],
  'log/deletelogs':      ['no',  'no',  'no',  'all', (scene) => ({ body: [id(scene)] })],
} satisfies Rights
