import type { Router } from 'vue-router'
import type { GatewayName } from '../../records/pay'
import { isDone, type ServerReply } from '../../records/record'
import { aliPay, type Order, wxPay } from '../core/api/pay'
import { notifyError } from '../kit/messages'

/** Opens the page on which an order is paid, unless the server has refused the order. */
async function openOrderPage(router: Router, reply: ServerReply, path: string, query: Record<string, string>) {
  if (isDone(reply)) await router.push({ path, query })
  else notifyError(`支付失败！${reply.msg ?? ''}`)
}

/** Each function places an order with its gateway. The order page leads back to the order's `returnurl`. */
export const pay: Record<GatewayName, (router: Router, order: Order) => Promise<void>> = {
  async wxpay(router, order) {
    const reply = await wxPay(order)
    const { out_trade_no, subject, body } = order
    await openOrderPage(router, reply, '/wxpay', {
      codeUrl: reply.codeUrl!,
      out_trade_no,
      total_amount: String(order.total_amount),
      subject,
      body,
      returnurl: order.returnurl.slice(1),
    })
  },
  async alipay(router, order) {
    const reply = await aliPay(order)
    await openOrderPage(router, reply, '/alipay', { htmlData: reply.formaction! })
  },
}
