import { randomBytes } from 'node:crypto'
import { type GatewayName, orderStates, type PaymentSetup } from '../../records/pay'
import { orderSubjects, parseOrderNumber } from '../../records/prices'
import type { ServerContext } from '../db/context'
import { type Call, done, type Endpoints, members, refuse } from '../http/endpoint'
import { type Keys, number, text } from '../http/values'
import { gateways, logGatewayError } from '../services/gateways'
import { toFen } from '../services/gateways/gateway'
import { voiceCloning } from '../services/voiceCloning'
import { callbackUrls } from './callbacks'
import { priceOf } from './goods'
import { refreshOrder } from './settle'

type OrderCall = Call<Keys<'out_trade_no' | 'total_amount' | 'returnurl'>>

const maxReturnUrlLength = 4000

/** Endpoints with which a buyer places an order and follows it. */
export function orderEndpoints(context: ServerContext): Endpoints {
  const { payorders } = context.tables

  /** The buyer is the caller, and the order number names the goods. The amount only has to be the one that they cost. */
  function insertOrder({ user, body }: OrderCall, gateway: GatewayName) {
    const [out_trade_no, returnurl] = [text(body.out_trade_no), text(body.returnurl)]
    const { kind, ids } = parseOrderNumber(out_trade_no, user.ID) ?? refuse('订单号错误！')
    const total_amount = priceOf(context, user, kind, ids)
    if (toFen(total_amount) <= 0) refuse('查不到价格！')
    if (toFen(number(body.total_amount)) !== toFen(total_amount)) refuse('金额与现在的价格不符，请刷新后重试！')
    if (!returnurl.startsWith('#/') || returnurl.length > maxReturnUrlLength) refuse('返回地址错误！')
    if (payorders.ids({ out_trade_no }).length) refuse('订单号重复，请重试！')
    const id = payorders.insert({
      Userid: user.ID,
      out_trade_no,
      reference: randomBytes(16).toString('hex'),
      gateway,
      kind,
      total_amount,
      subject: orderSubjects[kind],
      body: ids.join(),
      returnurl,
      cdate: new Date().toISOString(),
    })
    return payorders.get(id)!
  }

  /** The order is stored before the gateway hears of it, so that no payment can arrive for an unknown order. */
  async function place(call: OrderCall, name: GatewayName) {
    const gateway = gateways[name]() ?? refuse('没有设置这种支付方式，请联系管理员！')
    const order = insertOrder(call, name)
    try {
      return done('', await gateway.place(order, callbackUrls(order, call.page || call.origin)))
    } catch (error) {
      logGatewayError(name, error)
      payorders.update(order.ID, { status: orderStates.failed })
      return refuse('支付平台没有接受订单，请稍后重试！')
    }
  }

  async function getStatus({ user, query }: Call<unknown, 'out_trade_no'>) {
    const order = payorders.where({ out_trade_no: text(query.out_trade_no), Userid: user.ID })[0] ?? refuse('没有这个订单！')
    await refreshOrder(context, order)
    return { status: payorders.get(order.ID)!.status }
  }

  const getSetup = (): PaymentSetup => ({
    wxpay: !!gateways.wxpay(),
    alipay: gateways.alipay()?.shop,
    sellsVoices: !!voiceCloning.service,
  })

  return {
    'pay/getsetup': { roles: members, handler: getSetup },
    'pay/wxpay': { roles: members, handler: (call: OrderCall) => place(call, 'wxpay') },
    'pay/alipay': { roles: members, handler: (call: OrderCall) => place(call, 'alipay') },
    'pay/status': { roles: members, handler: getStatus, allowsGet: true },
  }
}
