// The only way from an order to its purchases: a verified report of the gateway.
import { type GatewayName, type OrderState, orderStates, type PayOrder } from '../../records/pay'
import type { OrderKind } from '../../records/prices'
import type { ServerContext } from '../db/context'
import { idsOf } from '../http/values'
import { removeExpiredLessons } from '../lessons/soldLessons'
import { gateways, logGatewayError } from '../services/gateways'
import { expiryOf, toFen, type TradeReport } from '../services/gateways/gateway'
import { deliver, overlaps } from './goods'

/** A payment that began just before its order expired may be reported this much later. */
const expiryGraceMs = 10 * 60_000

/** Returns why a payment must be paid back, if it must. */
function refundReason({ tables }: ServerContext, report: TradeReport, order?: PayOrder) {
  if (!order) return '没有找到订单'
  if (report.fen !== toFen(order.total_amount)) return '金额不符'
  const ids = idsOf(order.body)
  return tables[order.kind === 'lesson' ? 'lessons' : 'timbres'].ids({ ID: ids }).length < ids.length ? '商品已删除' : ''
}

/** Adds a payment to the administrators' list of its gateway, once. Its subject says if it must be paid back. */
function recordTrade(context: ServerContext, gateway: GatewayName, report: TradeReport, order?: PayOrder) {
  const { alipays, wxpays } = context.tables
  const { orderNumber: out_trade_no, tradeNumber, tradeState, fen, buyer, time } = report
  const reason = refundReason(context, report, order)
  const subject = [reason && `需要退款：${reason}`, order?.subject].filter(Boolean).join('，')
  const shared = { out_trade_no, subject, body: order?.body ?? '', cdate: new Date().toISOString() }
  if (gateway === 'alipay' && !alipays.ids({ trade_no: tradeNumber }).length) {
    const payment = { total_amount: fen / 100, buyer_id: buyer, gmt_create: time }
    alipays.insert({ ...shared, ...payment, trade_no: tradeNumber, trade_status: tradeState })
  }
  if (gateway === 'wxpay' && !wxpays.ids({ transaction_id: tradeNumber }).length)
    wxpays.insert({ ...shared, transaction_id: tradeNumber, trade_state: tradeState, total_fee: fen, time_end: time })
}

/**
 * Applies a report to its order. An order is delivered once, in the transaction that marks it as paid, even if it had been
 * given up. A payment of another amount, or for an order that a restored backup lacks, buys nothing: it is recorded for the
 * administrators, who pay it back.
 */
export function settle(context: ServerContext, gateway: GatewayName, report: TradeReport) {
  const { payorders } = context.tables
  if (report.state === orderStates.waiting) return
  context.store.transaction(() => {
    const [order] = payorders.where({ ...report.order, gateway })
    if (order?.status === orderStates.paid) return
    if (report.state === orderStates.paid) recordTrade(context, gateway, report, order)
    if (!order) return
    const isPaid = report.state === orderStates.paid && report.fen === toFen(order.total_amount)
    payorders.update(order.ID, { status: isPaid ? orderStates.paid : orderStates.failed })
    if (isPaid) deliver(context, order)
  })
}

/** The states in which an order may still be paid. */
const openStates: OrderState[] = [orderStates.waiting, orderStates.replaced]

/** Asks the gateway about an order that may still be paid, and settles it. Without a verified answer the order stays open. */
export async function refreshOrder(context: ServerContext, order: PayOrder) {
  const { payorders } = context.tables
  const gateway = gateways[order.gateway]()
  if (!gateway || !openStates.includes(order.status)) return
  try {
    const hasExpired = Date.now() > expiryOf(order) + expiryGraceMs
    const report = await gateway.query(order)
    if (report) settle(context, order.gateway, report)
    if (hasExpired) payorders.updateWhere({ ID: order.ID, status: openStates }, { status: orderStates.failed })
  } catch (error) {
    logGatewayError(order.gateway, error)
  }
}

/** Returns the orders of these buyers that hold some of the goods and may still be paid. */
export const openOrders = ({ tables }: ServerContext, buyers: readonly number[], kind: OrderKind, ids: readonly number[]) =>
  tables.payorders.where({ Userid: buyers, status: openStates }).filter((order) => overlaps(order, kind, ids))

/** Closes a waiting order for which the buyer places another one. It keeps waiting if it is paid or its gateway doesn't answer. */
export async function replaceOrder(context: ServerContext, order: PayOrder) {
  const { payorders } = context.tables
  const waiting = { ID: order.ID, status: orderStates.waiting }
  await refreshOrder(context, order)
  if (!payorders.ids(waiting).length) return
  try {
    await gateways[order.gateway]()?.close(order)
    payorders.updateWhere(waiting, { status: orderStates.replaced })
  } catch (error) {
    logGatewayError(order.gateway, error)
  }
}

const watchIntervalMs = 60_000

/**
 * Asks about all open orders, now and every minute: no notice reaches a server that is down or has no public address,
 * and the buyer may have closed his page. Deleted lessons go when their last purchase has ended. Returns a function that stops
 * it and waits for the running query.
 */
export function watchOrders(context: ServerContext) {
  let stopped = false
  let timer: NodeJS.Timeout | undefined
  async function refreshAll() {
    for (const order of context.tables.payorders.where({ status: openStates })) {
      if (!stopped) await refreshOrder(context, order)
    }
    if (!stopped) await removeExpiredLessons(context).catch(console.error)
    if (!stopped) timer = setTimeout(() => (round = refreshAll()), watchIntervalMs).unref()
  }
  let round = refreshAll()
  return () => {
    stopped = true
    clearTimeout(timer)
    return round
  }
}
