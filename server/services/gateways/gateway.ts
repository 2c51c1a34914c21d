import type { IncomingHttpHeaders } from 'node:http'
import type { OrderState, PayOrder } from '../../../records/pay'

/** What a gateway says about one trade of this shop. Its signature has been verified. */
export interface TradeReport {
  /** the fields that identify the order in the order table */
  order: Pick<PayOrder, 'out_trade_no'> | Pick<PayOrder, 'reference'>
  /** the order's number, which tells who bought what even where the order itself is lost */
  orderNumber: string
  state: OrderState
  /** the amount of the order, in fen */
  fen: number
  /** the gateway's own number for the trade, and its own word for the state */
  tradeNumber: string
  tradeState: string
  buyer: string
  /** ISO date-time */
  time: string | null
}

/** A request of a gateway, with its body as it was sent. */
export interface Notice {
  headers: IncomingHttpHeaders
  body: string
}

/** The addresses that a gateway gets with an order: for its notices, and for the buyer's browser. */
export interface Callbacks {
  notifyUrl: string
  returnUrl: string
}

export interface Gateway {
  /** Places an order. Returns the fields of the reply with which the buyer's browser goes on. */
  place(order: PayOrder, callbacks: Callbacks): Promise<{ codeUrl: string } | { formaction: string }>
  /** Asks for the state of an order. Returns undefined if the gateway has no trade for it, and throws without a verified answer. */
  query(order: PayOrder): Promise<TradeReport | undefined>
  /** Closes an unpaid order, so that nobody can pay it any more. Throws if the gateway doesn't confirm that. */
  close(order: PayOrder): Promise<void>
  /** Returns undefined, or throws, unless the gateway signed the notice and it concerns this shop. */
  readNotice(notice: Notice): Promise<TradeReport | undefined>
}

export const gatewayTimeoutMs = 10_000

/** The gateways take no payment for an order after this time. */
const orderLifetimeMs = 2 * 3600_000
export const expiryOf = ({ cdate }: PayOrder) => Date.parse(cdate!) + orderLifetimeMs

export const toFen = (yuan: number) => Math.round(100 * yuan)

/** Returns a moment as "YYYY-MM-DDTHH:mm:ss" in Beijing time, which both gateways use wherever the server stands. */
export const beijingTime = (ms: number) => new Date(ms + 8 * 3600_000).toISOString().slice(0, 19)

/** Returns the settings of the given names from the environment, or undefined if one of them is missing. */
export function requiredSettings<Name extends string>(...names: Name[]) {
  if (!names.every((name) => process.env[name])) return undefined
  return Object.fromEntries(names.map((name) => [name, process.env[name]])) as Record<Name, string>
}
