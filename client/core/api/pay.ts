import { orderStates, type OwnedGoods, type Pay, type pay, type PaymentSetup } from '../../../records/pay'
import type { OrderKind } from '../../../records/prices'
import type { Body, ServerReply } from '../../../records/record'
import { type Filter, isServerError, list, post, read, write } from './http'

export interface Order {
  userid: number
  out_trade_no: string
  /** yuan */
  total_amount: number
  subject: string
  /** comma list of what was selected; the order number names what is bought */
  body: string
  /** the route to return to, from "#/" on */
  returnurl: string
  /** comma list of the purchases that the buyer has of these goods already, as he was told */
  owned?: string
}

/** `codeUrl` is to be shown as a QR code. */
export const wxPay = (order: Order) => write<{ codeUrl: string }>('pay/wxpay', order)
/** `formaction` is the gateway's form, as HTML. */
export const aliPay = (order: Order) => write<{ formaction: string }>('pay/alipay', order)
/** Returns what the user, or his parent, has bought of the goods. The gateways are asked about payments that are still under way. */
export const getOwned = (kind: OrderKind, ids: readonly number[]) =>
  list<OwnedGoods>('pay/getowned', undefined, { kind, ids: ids.join() })
export const getPaymentSetup = () => read<PaymentSetup>('pay/getsetup')

/** Returns one of `orderStates`. While the server fails or can't be reached, the order counts as waiting: it may yet be paid. */
export async function getPaystatus(out_trade_no: string): Promise<number> {
  const config = { silent: true, background: true } as const
  const request = post<ServerReply & { status?: number }>('pay/status', undefined, { out_trade_no }, config)
  const reply = await request.catch(() => undefined)
  return !reply || isServerError(reply) ? orderStates.waiting : (reply.status ?? orderStates.failed)
}

type PayFilter = Body<typeof pay> & Filter<'ltitle' | 'ctitle' | 'acdate' | 'afdate' | 'atdate'>
/** `valid` 1: only what is valid now. */
export const getPayList = (filter: PayFilter, valid: 0 | 1, which?: 'lesson' | 'cartoon') =>
  list<Pay>('pay/getpays', filter, { valid, which })
export const deletePay = (id: number) => write('pay/deletepay', { id })
export const deletePays = (ids: number[]) => write('pay/deletepays', ids)
