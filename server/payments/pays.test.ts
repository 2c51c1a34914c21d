/*
 * Checks the date searches of the three payment lists and the protection of sales records, on one
 * server whose rows remain from case to case.
 */
import { afterAll, expect, test } from 'vitest'
import { startTestServer } from '../testing/testServer'

const { context, people, call, close } = await startTestServer()
const { pays, alipays, wxpays } = context.tables
afterAll(close)

test.for([
  ['pay/getpays', 'acdate', (Cdate: string) => pays.insert({ Cdate })],
  ['pay/getpays', 'afdate', (Fdate: string) => pays.insert({ Fdate })],
  ['pay/getpays', 'atdate', (Tdate: string) => pays.insert({ Tdate })],
  ['alipay/getalipays', 'adate', (gmt_create: string) => alipays.insert({ gmt_create })],
  ['wxpay/getwxpays', 'adate', (time_end: string) => wxpays.insert({ time_end })],
] as const)('%s finds the rows within %s', async ([endpoint, key, insert]) => {
  const day = (number: number) => new Date(Date.UTC(2025, 0, number)).toISOString()
  // Of the days 1, 3 and 5 only the third lies between 2 and 4. Rows of earlier cases don't
  // disturb, as each case fills and searches its own date column.
  const [, ID] = [1, 3, 5].map(day).map(insert)
  expect(await call(people.administrator, endpoint, { body: { [key]: [day(2), day(4)] } })).toMatchObject([{ ID }])
})

test("a buyer can't erase the sale of a lesson", async () => {
  // Without a Cartoonid the row is no scene, so being its buyer isn't enough.
  const id = pays.insert({ Userid: people.author.ID, Lessonid: 1, Ownerid: people.stranger.ID })
  expect(await call(people.author, 'pay/deletepays', { body: [id] })).toMatchObject({ code: 1 })
})
