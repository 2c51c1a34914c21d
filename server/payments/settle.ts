// The only way from an order to its purchases: a verified report of the gateway.
import { type GatewayName, orderStates, type PayOrder } from '../../records/pay'
import type { ServerContext } from '../db/context'
import { gateways, logGatewayError } from '../services/gateways'
import { expiryOf, toFen, type TradeReport } from '../services/gateways/gateway'
import { deliver } from './goods'

/** A payment that began just before its order expired may be reported this much later. */
const expiryGraceMs = 10 * 60_000

/** Adds a payment to the administrators' list of its gateway, once. */
function recordTrade({ tables: { alipays, wxpays } }: ServerContext, order: PayOrder, report: TradeReport) {
  const { out_trade_no, subject, body } = order
  const { tradeNumber, tradeState, fen, buyer, time } = report
  const shared = { out_trade_no, subject, body, cdate: new Date().toISOString() }
  if (order.gateway === 'alipay' && !alipays.ids({ trade_no: tradeNumber }).length) {
    const payment = { total_amount: fen / 100, buyer_id: buyer, gmt_create: time }
    alipays.insert({ ...shared, ...payment, trade_no: tradeNumber, trade_status: tradeState })
  }
  if (order.gateway === 'wxpay' && !wxpays.ids({ transaction_id: tradeNumber }).length)
    wxpays.insert({ ...shared, transaction_id: tradeNumber, trade_state: tradeState, total_fee: fen, time_end: time })
}

/**
 * Applies a report to its order. An order is delivered once, in the transaction that marks it as paid, even if it had been
 * given up. A payment of another amount is recorded for the administrators and buys nothing.
 */
export function settle(context: ServerContext, gateway: GatewayName, report: TradeReport) {
  const { payorders } = context.tables
  if (report.state === orderStates.waiting) return
  context.store.transaction(() => {
    const [order] = payorders.where({ ...report.order, gateway })
    if (!order || order.status === orderStates.paid) return
    if (report.state === orderStates.paid) recordTrade(context, order, report)
    const isPaid = report.state === orderStates.paid && report.fen === toFen(order.total_amount)
    payorders.update(order.ID, { status: isPaid ? orderStates.paid : orderStates.failed })
    if (isPaid) deliver(context, order)
  })
}

/** Asks the gateway about a waiting order and settles it. Without a verified answer the order keeps waiting. */
export async function refreshOrder(context: ServerContext, order: PayOrder) {
  const { payorders } = context.tables
  const gateway = gateways[order.gateway]()
  if (!gateway || order.status !== orderStates.waiting) return
  try {
    const hasExpired = Date.now() > expiryOf(order) + expiryGraceMs
    const report = await gateway.query(order)
    if (report) settle(context, order.gateway, report)
    if (hasExpired && payorders.get(order.ID)!.status === orderStates.waiting)
      payorders.update(order.ID, { status: orderStates.failed })
  } catch (error) {
    logGatewayError(order.gateway, error)
  }
}

const watchIntervalMs = 60_000

/**
 * Asks about all waiting orders, now and every minute: no notice reaches a server that is down or has no public address,
 * and the buyer may have closed his page. Returns a function that stops it and waits for the running query.
 */
export function watchOrders(context: ServerContext) {
  let stopped = false
  let timer: NodeJS.Timeout | undefined
  async function refreshAll() {
    for (const order of context.tables.payorders.where({ status: orderStates.waiting })) {
      if (!stopped) await refreshOrder(context, order)
    }
    if (!stopped) timer = setTimeout(() => (round = refreshAll()), watchIntervalMs).unref()
  }
  let round = refreshAll()
  return () => {
    stopped = true
    clearTimeout(timer)
    return round
  }
}
