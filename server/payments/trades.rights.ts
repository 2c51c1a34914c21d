/*
 * Lists for each endpoint of the payment tables which roles get through, along with a function
 * that builds its request. Each request names a row inserted just for it, so there is something to
 * read or delete.
 */
import type { Fixture, Rights } from '../testing/rights'

const alipay = ({ context }: Fixture) => context.tables.alipays.insert({})
const wxpay = ({ context }: Fixture) => context.tables.wxpays.insert({})

/**
 * The endpoints for a single row get its ID as `id`, those for several get a bare list of IDs.
 */
export default {
  //                       guest student author administrator
  'alipay/getalipays':    ['no', 'no', 'no', 'all', (fixture) => ({ body: { id: alipay(fixture) } })],
  'alipay/deletealipay':  ['no', 'no', 'no', 'all', (fixture) => ({ body: { id: alipay(fixture) } })],
  'alipay/deletealipays': ['no', 'no', 'no', 'all', (fixture) => ({ body: [alipay(fixture)] })],
  'wxpay/getwxpays':      ['no', 'no', 'no', 'all', (fixture) => ({ body: { id: wxpay(fixture) } })],
  'wxpay/deletewxpay':    ['no', 'no', 'no', 'all', (fixture) => ({ body: { id: wxpay(fixture) } })],
  'wxpay/deletewxpays':   ['no', 'no', 'no', 'all', (fixture) => ({ body: [wxpay(fixture)] })],
} satisfies Rights
