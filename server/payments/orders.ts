import { randomBytes } from 'node:crypto'
import { type GatewayName, orderStates, type PaymentSetup } from '../../records/pay'
import { type OrderKind, orderSubjects, parseOrderNumber } from '../../records/prices'
import type { ServerContext } from '../db/context'
import { type Call, type Caller, done, type Endpoints, members, refuse } from '../http/endpoint'
import { idsOf, type Keys, number, text } from '../http/values'
import { gateways, logGatewayError } from '../services/gateways'
import { toFen } from '../services/gateways/gateway'
import { voiceCloning } from '../services/voiceCloning'
import { callbackUrls } from './callbacks'
import { ownedGoods, priceOf } from './goods'
import { openOrders, refreshOrder, replaceOrder } from './settle'

type OrderCall = Call<Keys<'out_trade_no' | 'total_amount' | 'returnurl' | 'owned'>>

const maxReturnUrlLength = 4000

/** Endpoints with which a buyer places an order and follows it. */
export function orderEndpoints(context: ServerContext): Endpoints {
  const { payorders, users } = context.tables

  /** A student has what his parent has bought. */
  const familyOf = ({ ID }: Caller) => [ID, users.get(ID)!.Pid].filter(Boolean)

  /** Returns what the caller's family owns of the goods. A payment that no notice has reported yet counts. */
  async function getOwned({ user, query }: Call<unknown, 'kind' | 'ids'>) {
    const kind = Object.hasOwn(orderSubjects, text(query.kind)) ? (query.kind as OrderKind) : refuse('参数错误！')
    const [family, ids] = [familyOf(user), idsOf(query.ids)]
    for (const order of openOrders(context, family, kind, ids)) await refreshOrder(context, order)
    return ownedGoods(context, family, kind, ids)
  }

  /**
   * Returns what an order asks for, unless it is refused. The amount only has to be the one that the goods cost, and `owned` what
   * the buyer has of them: he decided by both.
   */
  function checkOrder({ user, body }: OrderCall) {
    const [out_trade_no, returnurl] = [text(body.out_trade_no), text(body.returnurl)]
    // The buyer is the caller, and the order number names the goods.
    const { kind, ids } = parseOrderNumber(out_trade_no, user.ID) ?? refuse('订单号错误！')
    const owned = ownedGoods(context, familyOf(user), kind, ids).map(({ ID }) => ID)
    if (text(body.owned) !== owned.join()) refuse('您之前的付款已经到账，请刷新后查看！')
    const total_amount = priceOf(context, user, kind, ids)
    if (toFen(total_amount) <= 0) refuse('查不到价格！')
    if (toFen(number(body.total_amount)) !== toFen(total_amount)) refuse('金额与现在的价格不符，请刷新后重试！')
    if (!returnurl.startsWith('#/') || returnurl.length > maxReturnUrlLength) refuse('返回地址错误！')
    if (payorders.ids({ out_trade_no }).length) refuse('订单号重复，请重试！')
    return { out_trade_no, returnurl, kind, ids, total_amount }
  }

  function insertOrder(call: OrderCall, gateway: GatewayName) {
    const { user } = call
    const { ids, ...order } = checkOrder(call)
    if (openOrders(context, [user.ID], order.kind, ids).some(({ status }) => status === orderStates.waiting))
      refuse('还不知道您上一次是否已经付款，请稍后重试！')
    const id = payorders.insert({
      ...order,
      Userid: user.ID,
      reference: randomBytes(16).toString('hex'),
      gateway,
      subject: orderSubjects[order.kind],
      body: ids.join(),
      cdate: new Date().toISOString(),
    })
    return payorders.get(id)!
  }

  /**
   * The order is stored before the gateway hears of it, so that no payment can arrive for an unknown order. It replaces the
   * buyer's earlier ones for the same goods: only one of them can be paid. An order that is refused leaves them open.
   */
  async function place(call: OrderCall, name: GatewayName) {
    const gateway = gateways[name]() ?? refuse('没有设置这种支付方式，请联系管理员！')
    const { kind, ids } = checkOrder(call)
    for (const earlier of openOrders(context, [call.user.ID], kind, ids)) await replaceOrder(context, earlier)
    const order = insertOrder(call, name)
    let placed: object
    try {
      placed = await gateway.place(order, callbackUrls(order, call.page || call.origin))
    } catch (error) {
      logGatewayError(name, error)
      payorders.update(order.ID, { status: orderStates.failed })
      return refuse('支付平台没有接受订单，请稍后重试！')
    }
    if (payorders.get(order.ID)!.status !== orderStates.waiting) refuse('您在另一个窗口重新下了订单，请到那里付款！')
    return done('', placed)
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
    'pay/getowned': { roles: members, handler: getOwned },
    'pay/wxpay': { roles: members, handler: (call: OrderCall) => place(call, 'wxpay') },
    'pay/alipay': { roles: members, handler: (call: OrderCall) => place(call, 'alipay') },
    'pay/status': { roles: members, handler: getStatus, allowsGet: true },
  }
}
