import type { Fixture, Rights } from '../testing/rights'

const grant = ({ context, owner }: Fixture) => context.tables.authorizes.insert({ Userid: owner.ID, Cid: owner.ID })

export default {
  //                       guest student author administrator
  'sys/getauthorizes':    ['no', 'no', 'no', 'all', (fixture) => ({ body: { id: grant(fixture) } })],
  'sys/insertauthorize':  ['no', 'no', 'no', 'all', ({ owner }) => ({ body: { userid: owner.ID } })],
  'sys/updateauthorize':  ['no', 'no', 'no', 'all', (fixture) => ({ query: { id0: grant(fixture) }, body: { rule: 1 } })],
  'sys/deleteauthorize':  ['no', 'no', 'no', 'all', (fixture) => ({ body: { id: grant(fixture) } })],
  'sys/deleteauthorizes': ['no', 'no', 'no', 'all', (fixture) => ({ body: [grant(fixture)] })],
} satisfies Rights
