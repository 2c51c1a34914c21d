/*
 * Plays purchases through from order to delivery, against a test server and simulated payment
 * gateways. A test places an order through the API, pays the returned form at the gateway, and
 * then either sends a notice or lets the server ask; the rows in pays and the state of the order
 * show the outcome. The gateways start once and are reset after each test, while the server and
 * its two lessons are new for each. The last test runs the server as a process of its own, so that
 * it can be killed.
 */
import { createPrivateKey, createPublicKey, type KeyObject } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { lessonRoot } from '../../records/folders'
import { feeKinds } from '../../records/lesson'
import { type GatewayName, orderStates, type OwnedGoods } from '../../records/pay'
import { type OrderKind, orderNumber } from '../../records/prices'
import { sysNodes } from '../../records/sys'
import { voiceCloning } from '../services/voiceCloning'
import { callApi, type Credentials } from '../testing/callApi'
import { startPaymentGateways } from '../testing/paymentGateways'
import { spawnServer } from '../testing/spawnServer'
import { accountHelpers, startTestServer } from '../testing/testServer'
import { watchOrders } from './settle'

const gateways = await startPaymentGateways()
afterAll(gateways.close)

let server: Awaited<ReturnType<typeof startTestServer>>
/** two premium lessons, at 30 and at 50 yuan, whose rights the stranger holds */
let lessonIDs: number[]

// With these rows the two premium lessons cost 30 + 50 = 80 yuan, a lesson at list price 20, a new
// voice 100 + 50 = 150, and a further year of a voice 50. The amounts in the tests depend on them.
beforeEach(async () => {
  server = await startTestServer()
  const { lessons, syss } = server.context.tables
  for (const [Vstring, Vinteger] of Object.entries({ lesson: 20, timbre: 100, timbreyear: 50 }))
    syss.insert({ Pid: sysNodes.prices, Vstring, Vinteger })
  const lesson = { Classify: lessonRoot, Feeid: feeKinds.premium, Ownerid: server.people.stranger.ID }
  lessonIDs = [30, 50].map((Price) => lessons.insert({ ...lesson, Price }))
})
// The clock, the environment, the gateways and voiceCloning.service outlive the server of a single
// test, so whatever a test changed in them must be undone here or it would reach the next one.
afterEach(async () => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  gateways.reset()
  delete voiceCloning.service
  await server.close()
})

const getOwned = (who: Credentials, kind: OrderKind = 'lesson', ids = lessonIDs): Promise<OwnedGoods[]> =>
  server.call(who, 'pay/getowned', { query: { kind, ids: ids.join() } })

/**
 * Moves each order another second ahead. Two orders for the same goods within one second would
 * otherwise share a number, and checkOrder would refuse the second.
 */
let orderCount = 0
/**
 * Orders as the buyer's page would: it first asks what she owns, because checkOrder compares that
 * list with its own. This question also settles earlier payments that the gateway confirms. The
 * result joins the server's reply, which is a form or a refusal, with the number and a function
 * that asks for the state.
 */
async function order(gateway: GatewayName, changes: object = {}, kind: OrderKind = 'lesson', ids = lessonIDs) {
  const { author } = server.people
  // Order numbers count in seconds.
  const out_trade_no = orderNumber(new Date(Date.now() + 1000 * orderCount++), author.ID, kind, ids)
  const owned = (await getOwned(author, kind, ids)).map(({ ID }) => ID).join()
  // The changes come last so that a test can replace any of the values, such as the amount, or
  // send an outdated list of what is owned.
  const body = { out_trade_no, total_amount: 80, returnurl: '#/homeuser', owned, ...changes }
  const status = async () => (await server.call(author, 'pay/status', { query: { out_trade_no } })).status
  return { ...(await server.call(author, `pay/${gateway}`, { body })), out_trade_no, status }
}
const purchases = () => server.context.tables.pays.where({})

describe.for(['wxpay', 'alipay'] as const)('%s', (gateway) => {
  const recordedTrades = () => server.call(server.people.administrator, `${gateway}/get${gateway}s`)

  test('a notice buys the lessons for the caller, once, however often it comes', async () => {
    const { author, stranger } = server.people
    // The extra userid and subject must have no effect: insertOrder takes the buyer from the
    // caller and the subject from the kind of goods.
    const { formaction, out_trade_no, status } = await order(gateway, { userid: stranger.ID, subject: '<b>' })
    expect(await status()).toBe(orderStates.waiting)
    const trade = gateways.pay(formaction)
    expect(trade.fen).toBe(8000)
    // Two notices and a status query run at the same time. Whichever settles the order first marks
    // it as paid in the same transaction that delivers it, so the others find nothing left to do.
    expect(await Promise.all([gateways.notify(trade), status(), gateways.notify(trade)])).toEqual([true, orderStates.paid, true])
    // The match also fixes the number of rows, so a second delivery would fail here.
    expect(purchases()).toMatchObject(lessonIDs.map((Lessonid) => ({ Lessonid, Userid: author.ID, Ownerid: stranger.ID })))
    // recordTrade stores the amount in yuan for Alipay, 8000 / 100 = 80, but in fen for WeChat
    // Pay.
    const amount = gateway === 'alipay' ? { total_amount: 80 } : { total_fee: 8000 }
    expect(await recordedTrades()).toMatchObject([{ out_trade_no, subject: '购买课程', body: lessonIDs.join(), ...amount }])
  })

  // The last two columns tell whether the server accepts the notice and how many trades it
  // records. A genuine payment of 1 fen is accepted and recorded, since it must be paid back, but
  // 1 is not 8000 and so nothing is delivered. A report without payment is accepted and leaves no
  // record.
  test.for([
    ['is forged', { forged: true }, false, 0],
    ['is for another shop', { shop: '666' }, false, 0],
    ['reports no payment', { unpaid: true }, true, 0],
    ['reports 0.01 yuan', { fen: 1 }, true, 1],
  ] as const)('a notice that %s buys nothing', async ([, tampering, confirmed, records]) => {
    expect(await gateways.notify(gateways.pay((await order(gateway)).formaction), tampering)).toBe(confirmed)
    expect(purchases()).toEqual([])
    expect(await recordedTrades()).toHaveLength(records)
  })

  test('without a notice the server asks, and believes only a signed answer', async () => {
    const { formaction, status } = await order(gateway)
    gateways.pay(formaction)
    // An answer that fails verification must leave the order open, not mark it as failed;
    // otherwise the next query couldn't settle it.
    gateways.behaviour.forgesAnswers = true
    expect(await status()).toBe(orderStates.waiting)
    gateways.behaviour.forgesAnswers = false
    expect(await status()).toBe(orderStates.paid)
    expect(purchases()).toHaveLength(2)
  })

  test('notices go to the public address, if one is set', async () => {
    vi.stubEnv('PUBLIC_URL', 'https://school.example/qelvo')
    expect(gateways.pay((await order(gateway)).formaction).notifyUrl).toBe(`https://school.example/qelvo/${gateway}/notify`)
  })

  test('an unpaid order is given up, and a late notice still counts', async () => {
    const { formaction, status } = await order(gateway)
    // The order must be older than its expiry plus the ten minutes of grace, or refreshOrder would
    // keep it open.
    server.context.store.db.exec(`UPDATE payorder SET cdate = '2001-01-01'`)
    // The second call stops the watch at once and waits for the round that has begun. That round
    // has already started on its first open order and finishes it, but starts no other and sets no
    // timer.
    await watchOrders(server.context)()
    expect(server.context.tables.payorders.where({ status: orderStates.failed })).toHaveLength(1)
    // settle turns away only orders that are already paid, so one marked as failed can still be
    // delivered.
    await gateways.notify(gateways.pay(formaction))
    expect(await status()).toBe(orderStates.paid)
  })
})

/** Each buyer closes her browser at one moment, comes back, and buys the lessons if they are still offered. */
const moments = ['before she pays', 'after she has paid', 'after the lesson was hers'] as const
const notices = ['at once', 'late', 'twice', 'never'] as const
/**
 * Two gateways, three moments and four kinds of notice give 24 cases.
 */
const cases = (['wxpay', 'alipay'] as const).flatMap((gateway) =>
  moments.flatMap((moment) => notices.map((notice) => [gateway, moment, notice] as const)),
)
test.for(cases)('%s: a browser closed %s, a notice %s: one payment, one year', async ([gateway, moment, notice]) => {
  const { author } = server.people
  const mayPlay = async () => (await server.call(author, 'lesson/getlesson', { body: { id: lessonIDs[0] } })).ID !== undefined
  // Sends a notice right away only in two of the cases. A late one comes from the loop near the
  // end of the test, and with 'never' the server has to find the payment by asking.
  async function payAndNotify(form?: string) {
    const trade = gateways.pay(form)
    if (notice === 'at once' || notice === 'twice') await gateways.notify(trade)
  }

  const first = await order(gateway)
  if (moment === 'before she pays') gateways.open(first.formaction)
  else await payAndNotify(first.formaction)
  // Asking for the state makes the server query the gateway, so the lesson becomes hers here even
  // if no notice was sent.
  if (moment === 'after the lesson was hers') expect(await first.status()).toBe(orderStates.paid)

  // If she can't play yet, getOwned asks the gateway about her open order. A payment without
  // notice is thereby found before the lessons are offered again, which would make her pay twice.
  const isOffered = !(await mayPlay()) && !(await getOwned(author)).length
  expect(isOffered).toBe(moment === 'before she pays')
  if (isOffered) await payAndNotify((await order(gateway)).formaction)
  // Repeats the notice for trades that were already reported, and is the first one for those whose
  // notice is late.
  for (const trade of gateways.trades) if (trade.paid && notice !== 'never') await gateways.notify(trade)
  // Settles a second order that was paid without any notice, so that the checks below hold for
  // 'never' too.
  await getOwned(author)

  expect(await mayPlay()).toBe(true)
  // Placing the second order must have closed the first at the gateway; a single trade is left
  // that is not closed, and it is paid.
  expect(gateways.trades.filter(({ closed }) => !closed)).toMatchObject([{ paid: true }])
  // Only the day is compared, since the time of delivery isn't known exactly. A payment delivered
  // twice would end a year later and add rows.
  const year = new Date(new Date().setUTCFullYear(new Date().getUTCFullYear() + 1)).toISOString().slice(0, 10)
  expect(purchases()).toMatchObject(lessonIDs.map((Lessonid) => ({ Lessonid, Tdate: expect.stringContaining(year) })))
})

test('without an answer about her earlier order she pays no second one; later she hears that it is paid', async () => {
  await order('wxpay')
  gateways.pay()
  // Stands for a page loaded before the payment arrived. Without it the helper would send the list
  // it has just fetched, and the last order would not be refused for this reason.
  const owned = ''
  gateways.behaviour.forgesAnswers = true
  // replaceOrder can't learn what became of the first order and leaves it waiting, and insertOrder
  // refuses a new one beside a waiting one.
  expect(await order('alipay', { owned })).toMatchObject({ msg: '还不知道您上一次是否已经付款，请稍后重试！' })
  gateways.behaviour.forgesAnswers = false
  expect(await order('alipay', { owned })).toMatchObject({ msg: '您之前的付款已经到账，请刷新后查看！' })
})

test('an order that made way for another one, and is paid in a window that was still open, is delivered without a notice', async () => {
  const { formaction } = await order('alipay')
  // This marks the Alipay order as replaced, a state that still counts as open, so the watch goes
  // on asking about it.
  await order('wxpay')
  gateways.pay(formaction)
  await watchOrders(server.context)()
  expect(purchases()).toHaveLength(2)
})

test('buying an owned lesson again adds a year, and a child has what his parent owns', async () => {
  const { author, student, strangerStudent } = server.people
  for (const _ of [1, 2]) {
    await order('wxpay')
    await gateways.notify(gateways.pay())
  }
  // Each order adds one row per lesson, so the rows are lesson 1, lesson 2, lesson 1, lesson 2,
  // and the third is the second year of the first lesson.
  const [first, , second] = purchases()
  expect(second).toMatchObject({ Lessonid: first!.Lessonid, Fdate: first!.Tdate })
  for (const [who, reply] of [
    [author, { ID: lessonIDs[0] }],
    [student, { ID: lessonIDs[0] }],
    [strangerStudent, { code: 1 }],
  ] as const)
    expect(await server.call(who, 'lesson/getlesson', { body: { id: lessonIDs[0] } })).toMatchObject(reply)
  // Of several purchases of a lesson ownedGoods returns the one that ends last. The student owns
  // none himself; the rows are found through his parent.
  expect(await getOwned(student)).toMatchObject([{ Tdate: second!.Tdate }, {}])
})

test.for(['wxpay', 'alipay'] as const)('%s: a payment for an order that a restored backup lacks is listed', async (gateway) => {
  const { formaction, out_trade_no } = await order(gateway)
  // Without the order row, settle can only record the trade. The notice is sent twice because the
  // record must be made once per trade number.
  server.context.tables.payorders.remove(server.context.tables.payorders.ids({}))
  const trade = gateways.pay(formaction)
  for (const _ of [1, 2]) expect(await gateways.notify(trade)).toBe(true)
  const listed = await server.call(server.people.administrator, `${gateway}/get${gateway}s`)
  expect(listed).toMatchObject([{ out_trade_no, subject: '需要退款：没有找到订单' }])
})

test("another text that Alipay has signed doesn't pass as a notice", async () => {
  expect(await gateways.notify(gateways.pay((await order('alipay')).formaction), { quoted: true })).toBe(false)
  expect(purchases()).toEqual([])
})

test.for(['pkcs8', 'pkcs1'] as const)("Alipay's keys may be bare Base64: %s", async (privateType) => {
  // Writes the key that the setting names as DER in Base64, without the PEM header and footer, to
  // a file beside it, and points the setting there. The private key is tried in both containers,
  // the public one only as SPKI.
  function rewrite(setting: string, parse: (pem: Buffer) => KeyObject, type: 'spki' | typeof privateType) {
    const [pemFile, bareFile] = [process.env[setting]!, `${process.env[setting]}.txt`]
    writeFileSync(bareFile, parse(readFileSync(pemFile)).export({ format: 'der', type }).toString('base64'))
    vi.stubEnv(setting, bareFile)
  }
  rewrite('ALIPAY_PRIVATE_KEY_FILE', createPrivateKey, privateType)
  rewrite('ALIPAY_PUBLIC_KEY_FILE', createPublicKey, 'spki')
  await gateways.notify(gateways.pay((await order('alipay')).formaction))
  expect(purchases()).toHaveLength(2)
})

// Each row changes one thing, in the order or in the first lesson, and leaves the rest valid, so
// that the message comes from the check in question.
test.for([
  ['another amount', { total_amount: 0.01 }, {}, '金额与现在的价格不符，请刷新后重试！'],
  ["another buyer's number", { out_trade_no: '202405973999lesson1' }, {}, '订单号错误！'],
  ['a return address elsewhere', { returnurl: '//example.com' }, {}, '返回地址错误！'],
  ['a free lesson', {}, { Feeid: feeKinds.free }, '所选的课程不能购买！'],
  ['a lesson that is not on the platform', {}, { Classify: 0 }, '所选的课程不能购买！'],
] as const)('an order with %s is refused', async ([, changes, lesson, msg]) => {
  server.context.tables.lessons.update(lessonIDs[0]!, lesson)
  expect(await order('alipay', changes)).toMatchObject({ code: 1, msg })
  expect(server.context.tables.payorders.where({})).toEqual([])
})

test('an order that is refused leaves the one on screen open', async () => {
  const { formaction, status } = await order('wxpay')
  // place checks the whole order before it closes earlier ones. If it closed them first, a refused
  // attempt would take away the payment window she still has open.
  expect(await order('alipay', { total_amount: 0.01 })).toMatchObject({ code: 1 })
  expect(await status()).toBe(orderStates.waiting)
  await gateways.notify(gateways.pay(formaction))
  expect(purchases()).toHaveLength(2)
})

test('what gets another ID between order and payment is delivered', async () => {
  const { administrator, author } = server.people
  await order('wxpay')
  // deliver reads the IDs from the body of the stored order, so the new ID must have reached that
  // too, or the purchase would name a lesson that is gone.
  await server.call(administrator, 'lesson/updatelesson', { query: { id0: lessonIDs[0]! }, body: { id: 7000 } })
  await gateways.notify(gateways.pay())
  expect(purchases()).toMatchObject([{ Lessonid: 7000 }, { Lessonid: lessonIDs[1] }])

  voiceCloning.service = { train: async () => {} }
  const voice = server.context.tables.timbres.insert({ Userid: author.ID })
  await order('wxpay', { total_amount: 150 }, 'timbre', [voice])
  await server.call(administrator, 'timbre/updatetimbre', { query: { id0: voice }, body: { id: 7000 } })
  await gateways.notify(gateways.pay())
  // A UUID contains hyphens, so this shows that delivery gave a Speakerid to the voice under its
  // new ID.
  expect(server.context.tables.timbres.get(7000)).toMatchObject({ Speakerid: expect.stringContaining('-') })
})

test('an order that names a lesson twice is refused', async () => {
  // The lookup finds one row for two IDs, and the differing counts lead to the refusal. The amount
  // of 30 is what that single row costs; if it were accepted, one payment would buy two years.
  const twice = [lessonIDs[0]!, lessonIDs[0]!]
  expect(await order('alipay', { total_amount: 30 }, 'lesson', twice)).toMatchObject({ msg: '所选的课程不能购买！' })
})

test('a list price that is marked invalid is not charged, since the buyer never sees it', async () => {
  const { lessons, syss } = server.context.tables
  syss.insert({ Pid: sysNodes.prices, Vstring: 'lesson', Vinteger: 1, Seq: -1, Valid: 0 })
  // A charged lesson costs the list price, so the sum is 20 + 50 = 70. With the invalid row it
  // would be 1 + 50 = 51.
  lessons.update(lessonIDs[0]!, { Feeid: feeKinds.charged })
  expect(await order('alipay', { total_amount: 70 })).toMatchObject({ code: 0 })
})

test('an order number is used once', async () => {
  const { out_trade_no } = await order('alipay')
  // The number is passed on to replace the fresh one of the helper. It may not recur even at the
  // other gateway.
  expect(await order('wxpay', { out_trade_no })).toMatchObject({ msg: '订单号重复，请重试！' })
})

test('a year later the lesson is refused, to the buyer and to her student', async () => {
  const { author, student } = server.people
  const id = lessonIDs[0]!
  await order('wxpay')
  await gateways.notify(gateways.pay())
  server.context.tables.selectlessons.insert({ Userid: student.ID, Lessonid: id })
  const now = Date.now()
  // No step is longer than 170 days, so the sign-in lasts, and 367 days are more than a year even
  // if it is a leap year.
  for (const [days, reply] of [
    // Whoever doesn't come for half a year must sign in again.
    [170, { ID: id }],
    [340, { ID: id }],
    [367, { code: 1 }],
  ] as const) {
    // Only Date is replaced. Real timers keep running, so the calls to the server can still
    // complete.
    vi.useFakeTimers({ toFake: ['Date'], now: now + days * 86_400_000 })
    for (const who of [author, student]) expect(await server.call(who, 'lesson/getlesson', { body: { id } })).toMatchObject(reply)
  }
})

test('a voice is sold only where it can be trained; each payment adds a year', async () => {
  const { syss, timbres } = server.context.tables
  const id = timbres.insert({ Userid: server.people.author.ID })
  const orderVoice = (kind: OrderKind, total_amount: number) => order('wxpay', { total_amount }, kind, [id])
  expect((await orderVoice('timbre', 150)).msg).toContain('没有设置声音复刻服务')
  voiceCloning.service = { train: async () => {} }
  // The amount is right, but a voice that was never paid for is sold as 'timbre', so a further
  // year is refused.
  expect((await orderVoice('timbreyear', 50)).code).toBe(1)

  await orderVoice('timbre', 150)
  await gateways.notify(gateways.pay())
  const { Speakerid } = timbres.get(id)!
  expect(Speakerid).not.toBe('')
  // With the paid time set far ahead, the next year must be added to its end and not to today:
  // 2999-05-01 becomes 3000-05-01. The Speakerid must survive the renewal.
  timbres.update(id, { Payto: '2999-05-01T00:00:00.000Z' })
  await orderVoice('timbreyear', 50)
  await gateways.notify(gateways.pay())
  expect(timbres.get(id)).toMatchObject({ Speakerid, Payto: '3000-05-01T00:00:00.000Z' })
  expect(purchases()).toMatchObject([{ Timbreid: id }, { Timbreid: id }])

  // A list price of 0 counts as missing. The sum of 0 + 50 would match the amount sent, so it is
  // not the comparison of amounts that refuses the order.
  syss.update(syss.ids({ Vstring: 'timbre' })[0]!, { Vinteger: 0 })
  const unpaid = timbres.insert({ Userid: server.people.author.ID })
  expect((await order('wxpay', { total_amount: 50 }, 'timbre', [unpaid])).msg).toBe('查不到价格！')
})

test('a server that was killed between payment and notice has the purchase afterwards, once', { timeout: 120_000 }, async () => {
  const root = mkdtempSync(join(tmpdir(), 'qelvo-'))
  const folder = join(root, 'data')
  let running = await spawnServer(folder)
  // The function reads the variable when the test ends and so stops the server that was started
  // last. The folder goes only after the process has ended.
  onTestFinished(() => running.stop('SIGKILL').then(() => rmSync(root, { recursive: true })))
  const buyer = await (await accountHelpers(running.address)).signIn('admin', running.password)
  const post = (endpoint: string, body: object) => callApi(running.address, buyer, endpoint, { body })
  const { id } = await post('lesson/insertlesson', { title: '唐诗', classify: 10, feeid: feeKinds.premium, price: 30 })
  await post('pay/wxpay', { out_trade_no: orderNumber(new Date(), buyer.ID, 'lesson', [id]), total_amount: 30, returnurl: '#/' })

  const trade = gateways.pay()
  // Killed without a chance to save anything, the server can know of the order afterwards only
  // from what place had already stored.
  await running.stop('SIGKILL')
  running = await spawnServer(folder)
  // The wait of 30 seconds is shorter than the minute between two rounds of watchOrders, so the
  // round at the start has to find the payment.
  await expect.poll(() => post('pay/getpays', {}), { timeout: 30_000 }).toMatchObject([{ Lessonid: id }])
  // The trade still names the address of the first process, so the notice is directed to the new
  // one. It is accepted but adds no purchase.
  expect(await gateways.notify({ ...trade, notifyUrl: `${running.address}/wxpay/notify` })).toBe(true)
  expect(await post('pay/getpays', {})).toHaveLength(1)
})
