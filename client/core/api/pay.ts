import type { EndpointName } from '../../../records/endpoints'
import type { Pay } from '../../../records/pay'
import { type Filter, http, list, write } from './http'

export interface Order {
  userid: number
  out_trade_no: string
  /** yuan */
  total_amount: number
  subject: string
  /** comma list of what is bought */
  body: string
  /** the route to return to, from "#/" on */
  returnurl: string
}

/** `codeUrl` is to be shown as a QR code. */
export const wxPay = (order: Order) => write<{ codeUrl: string }>('pay/wxpay', order)
/** `formaction` is the gateway's form, as HTML. */
export const aliPay = (order: Order) => write<{ formaction: string }>('pay/alipay', order)
/** 0 waiting, 1 paid, anything else failed. */
export const getPaystatus = async (out_trade_no: string) =>
  (await http.get<{ status: number }>('pay/status' satisfies EndpointName, { params: { out_trade_no } })).data.status

type PayFilter = Filter<
  'id' | 'userid' | 'lessonid' | 'ownerid' | 'cartoonid' | 'timbreid' | 'ltitle' | 'ctitle' | 'acdate' | 'afdate' | 'atdate'
>
/** `valid` 1: only what is valid now. */
export const getPayList = (filter: PayFilter, valid: 0 | 1, which?: 'lesson' | 'cartoon') =>
  list<Pay>('pay/getpays', filter, { valid, which })
export const deletePay = (id: number) => write('pay/deletepay', { id })
export const deletePays = (ids: number[]) => write('pay/deletepays', ids)
