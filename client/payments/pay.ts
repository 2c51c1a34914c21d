import type { GatewayName } from '../../records/pay'
import { isDone, type ServerReply } from '../../records/record'
import { aliPay, type Order, wxPay } from '../core/api/pay'
import { notifyError } from '../kit/messages'

/** Opens the page on which an order is paid, unless the server has refused the order. */
function openOrderPage(reply: ServerReply, path: string, query: Record<string, string>) {
  if (isDone(reply)) location.hash = `${path}?${new URLSearchParams(query)}`
  else notifyError(`支付失败！${reply.msg ?? ''}`)
}

/** Each function places an order with its gateway. The order page leads back to the order's `returnurl`. */
export const pay: Record<GatewayName, (order: Order) => Promise<void>> = {
  async wxpay(order) {
    const reply = await wxPay(order)
    const { out_trade_no, subject, body } = order
    openOrderPage(reply, '/wxpay', {
      codeUrl: reply.codeUrl!,
      out_trade_no,
      total_amount: String(order.total_amount),
      subject,
      body,
      returnurl: order.returnurl.slice(1),
    })
  },
  async alipay(order) {
    const reply = await aliPay(order)
    openOrderPage(reply, '/alipay', { htmlData: reply.formaction! })
  },
}
