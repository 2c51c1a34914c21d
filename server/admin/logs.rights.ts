import type { Rights, Fixture } from '../testing/rights'

const id = ({ context }: Fixture) => context.tables.logs.insert({})

export default {
  //                      guest  student author administrator
  testnet:               ['all', 'all', 'all', 'all'],
  'log/insertlessonlog': ['all', 'all', 'all', 'all'],
  'log/getlogs':         ['no',  'no',  'no',  'all', ({ context }) => (context.tables.logs.insert({}), {})],
  'log/getlogvs':        ['no',  'no',  'no',  'all', ({ context }) => (context.tables.logs.insert({ Played: 1 }), {})],
  'log/insertlog':       ['no',  'no',  'no',  'all'],
  'log/updatelog':       ['no',  'no',  'no',  'all', (fixture) => ({ query: { id0: id(fixture) } })],
  'log/deletelog':       ['no',  'no',  'no',  'all', (fixture) => ({ body: { id: id(fixture) } })],
  'log/deletelogs':      ['no',  'no',  'no',  'all', (fixture) => ({ body: [id(fixture)] })],
} satisfies Rights
