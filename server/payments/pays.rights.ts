/*
 * Lists who may read and delete purchases; the purchase it creates is of a scene, because
 * deletePays refuses a buyer who wants to delete that of a lesson.
 */
import type { Fixture, Rights } from '../testing/rights'

const purchase = ({ context, owner }: Fixture) => context.tables.pays.insert({ Userid: owner.ID, Cartoonid: 1 })

export default {
  //                 guest student author administrator
  'pay/getpays':    ['no', 'own', 'own', 'all', (fixture) => (purchase(fixture), { body: { userid: fixture.owner.ID } })],
  'pay/deletepay':  ['no', 'no',  'no',  'all', (fixture) => ({ body: { id: purchase(fixture) } })],
  'pay/deletepays': ['no', 'own', 'own', 'all', (fixture) => ({ body: [purchase(fixture)] })],
} satisfies Rights
