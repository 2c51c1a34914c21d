import type { Router } from 'vue-router'
import type { GatewayName, OwnedGoods, PaymentSetup } from '../../records/pay'
import {
  findListPrice,
  lessonPrice,
  maxOrderNumberLength,
  type OrderKind,
  orderNumber,
  orderSubjects,
  parseOrderNumber,
  premiumLessons,
  type PricedLesson,
  type PriceKey,
  priceText,
  timbreKind,
  timbrePrice,
  totalPrice,
} from '../../records/prices'
import type { Timbre } from '../../records/speech'
import { sysNodes } from '../../records/sys'
import { getOwned, getPaymentSetup, type Order } from '../core/api/pay'
import { getValueSysList } from '../core/api/sys'
import { common } from '../core/common'
import { dateYMDFormat } from '../core/dates'
import { ask, notifyError, notifySuccess, notifyWarning } from '../kit/messages'
import { pay } from './pay'

/** An order that has not been placed yet, and the text that tells its prices. */
export interface Quote {
  order: Order
  text: string
}

/** Returns a price of the price list, in yuan. Shows an error and returns undefined if the list lacks it. */
export async function loadListPrice(key: PriceKey): Promise<number | undefined> {
  const prices = await getValueSysList(sysNodes.prices).catch(() => [])
  const price = findListPrice(prices, key)
  if (price === undefined) notifyError('查不到价格！')
  return price
}

const idsOf = (records: readonly { ID: number }[]) => records.map(({ ID }) => ID)

const newOrder = (kind: OrderKind, goods: readonly { ID: number }[], total_amount = 0): Order => ({
  userid: common.userID,
  out_trade_no: orderNumber(new Date(), common.userID, kind, idsOf(goods)),
  total_amount,
  subject: orderSubjects[kind],
  body: idsOf(goods).join(),
  // The URL holds the screen's whole state, so the buyer returns to the same view.
  returnurl: location.hash,
})

/** Works out the order for the premium ones among the lessons. Shows an error and returns undefined if they can't be ordered. */
export async function quoteLessons(lessons: readonly PricedLesson[]): Promise<Quote | undefined> {
  const premium = premiumLessons(lessons)
  const order = newOrder('lesson', premium)
  if (order.out_trade_no.length > maxOrderNumberLength) return void notifyError('一次选择的课程太多了，请分次选择！')
  const listPrice = await loadListPrice('lesson')
  if (listPrice === undefined) return undefined
  return {
    order: { ...order, total_amount: totalPrice(premium, listPrice), body: idsOf(lessons).join() },
    text: priceText(lessons, listPrice),
  }
}

/** Buys one charged or premium lesson. */
export async function buyLesson(router: Router, lesson: PricedLesson) {
  const listPrice = await loadListPrice('lesson')
  if (listPrice === undefined) return
  const price = lessonPrice(lesson, listPrice)
  const question = `您选择了1门课程，每门课程价格：${price}元，合计金额：${price}元。有效期1年。`
  await purchase(router, newOrder('lesson', [lesson], price), question)
}

/** Pays for a cloned voice: the base fee with the first year, or one more year. */
export async function payTimbre(router: Router, timbre: Pick<Timbre, 'ID' | 'Speakerid'>) {
  const base = await loadListPrice('timbre')
  const upkeep = base === undefined ? undefined : await loadListPrice('timbreyear')
  if (base === undefined || upkeep === undefined) return
  const kind = timbreKind(timbre)
  const amount = timbrePrice(kind, base, upkeep)
  const question =
    kind === 'timbre'
      ? `音色基础费用${base}元，加1年的维护费${upkeep}元，合计金额：${amount}元。`
      : `音色1年的维护费${upkeep}元。`
  await purchase(router, newOrder(kind, [timbre], amount), question, { isVoice: true })
}

/** Offers the gateways that are set up. Returns undefined if the buyer chooses none. */
async function chooseGateway({ wxpay, alipay }: PaymentSetup): Promise<GatewayName | undefined> {
  const choice = await ask('请选择支付方式。', { yes: wxpay ? '微信' : '支付宝', no: wxpay && alipay ? '支付宝' : '取消' })
  if (choice === 'yes') return wxpay ? 'wxpay' : 'alipay'
  return choice === 'no' && wxpay && alipay ? 'alipay' : undefined
}

let isPurchasing = false

/** Returns the sentences that tell a buyer what he has of the goods already. */
const ownedText = (owned: readonly OwnedGoods[]) =>
  owned.map(({ Title, Tdate }) => `“${Title}”已经付款到${dateYMDFormat(Tdate)}，再次付款会延长1年。`).join('')

/**
 * Says what the buyer owns, asks him to confirm the price and to choose a gateway, and then starts the payment. A second click
 * meanwhile is ignored.
 */
export async function purchase(router: Router, order: Order, priceQuestion: string, { isVoice = false } = {}) {
  if (isPurchasing) return
  isPurchasing = true
  try {
    const setup = await getPaymentSetup()
    if (!setup.wxpay && !setup.alipay) return notifyWarning('没有设置在线支付，还不能购买，请联系管理员！')
    if (isVoice && !setup.sellsVoices) return notifyWarning('没有设置声音复刻服务，还不能购买音色，请联系管理员！')
    const { kind, ids } = parseOrderNumber(order.out_trade_no, order.userid)!
    const owned = await getOwned(kind, ids)
    if (kind === 'timbre' && owned.length) return notifySuccess('您之前的付款已经到账，请刷新后查看！')
    if ((await ask(ownedText(owned) + priceQuestion, { yes: '确定付款' })) !== 'yes') return
    const gateway = await chooseGateway(setup)
    if (gateway) await pay[gateway](router, { ...order, owned: idsOf(owned).join() })
  } finally {
    isPurchasing = false
  }
}
