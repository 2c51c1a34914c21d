import type { Order } from '../core/api/pay'
import { notifyWarning } from '../kit/messages'

export type Gateway = 'wxpay' | 'alipay'

/** The last step of a purchase. No gateway is connected, so it tells the buyer that nothing was ordered. */
export async function pay(_order: Order, _gateway: Gateway): Promise<void> {
  notifyWarning('暂时还不能在线购买，没有产生任何费用。')
}
