/*
 * Builds the endpoints with which administrators search and delete the payments of both gateways.
 * Searches run on the table with the request's body as the filter; deletions share one generic row
 * handler.
 */
import type { AlipayTrade, WxpayTrade } from '../../records/pay'
import type { Body } from '../../records/record'
import type { ServerContext } from '../db/context'
import { administrators, type Call, type Endpoints } from '../http/endpoint'
import { deleteRows } from '../http/rowHandlers'
import type { Keys } from '../http/values'

/** The administrators' lists of the payments that the gateways reported. `adate` is a range of the gateway's own time. */
export function tradeEndpoints({ tables: { alipays, wxpays } }: ServerContext): Endpoints {
  // Newest rows come first. `adate` is passed apart from the body because it limits `gmt_create`;
  // the other gateway's column for this is `time_end`.
  const getAlipays = ({ body }: Call<Body<AlipayTrade> & Keys<'adate'>>) =>
    alipays.search(body, 'ID DESC', { gmt_create: body.adate })
  const getWxpays = ({ body }: Call<Body<WxpayTrade> & Keys<'adate'>>) => wxpays.search(body, 'ID DESC', { time_end: body.adate })
  // The singular and the plural deletion have the same handler, which therefore has to accept both
  // forms of body.
  return {
    'alipay/getalipays': { roles: administrators, handler: getAlipays },
    'alipay/deletealipay': { roles: administrators, handler: deleteRows(alipays) },
    'alipay/deletealipays': { roles: administrators, handler: deleteRows(alipays) },
    'wxpay/getwxpays': { roles: administrators, handler: getWxpays },
    'wxpay/deletewxpay': { roles: administrators, handler: deleteRows(wxpays) },
    'wxpay/deletewxpays': { roles: administrators, handler: deleteRows(wxpays) },
  }
}
