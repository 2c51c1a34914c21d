import {
  premiumLessons,
  maxOrderNumberLength,
  orderNumber,
  type PricedLesson,
  type PriceKey,
  priceText,
  totalPrice,
} from '../../records/prices'
import { sysNodes } from '../../records/sys'
import type { Order } from '../core/api/pay'
import { getValueSysList } from '../core/api/sys'
import { common } from '../core/common'
import { ask, notifyError } from '../kit/messages'
import { pay } from './pay'

/** An order that has not been placed yet, and the text that tells its prices. */
export interface Quote {
  order: Order
  text: string
}

/** Returns a price of the price list, in yuan. Shows an error and returns undefined if the list lacks it. */
export async function loadListPrice(key: PriceKey): Promise<number | undefined> {
  const row = (await getValueSysList(sysNodes.prices)).find(({ Vstring }) => Vstring === key)
  if (!row) notifyError('查不到价格！')
  return row?.Vinteger
}

/** Works out the order for the premium ones among the lessons. Shows an error and returns undefined if they can't be ordered. */
export async function quoteLessons(lessons: readonly PricedLesson[]): Promise<Quote | undefined> {
  const listPrice = await loadListPrice('lesson')
  if (listPrice === undefined) return undefined
  const premium = premiumLessons(lessons)
  const ids = premium.map(({ ID }) => ID)
  const order: Order = {
    userid: common.userID,
    out_trade_no: orderNumber(new Date(), common.userID, 'lesson', ids),
    total_amount: totalPrice(premium, listPrice),
    subject: '购买课程',
    body: ids.join(),
    // A catalogue keeps its whole state in its address.
    returnurl: location.hash,
  }
  if (order.out_trade_no.length <= maxOrderNumberLength) return { order, text: priceText(lessons, listPrice) }
  notifyError('一次选择的课程太多了，请分次选择！')
  return undefined
}

/** Asks the buyer to confirm the price and to choose a gateway, and then starts the payment. */
export async function purchase(order: Order, priceQuestion: string) {
  if ((await ask(priceQuestion, { yes: '确定付款' })) !== 'yes') return
  const choice = await ask('请选择支付方式。', { yes: '微信', no: '支付宝' })
  if (choice !== 'closed') await pay(order, choice === 'yes' ? 'wxpay' : 'alipay')
}
