import { type FeeKind, feeKinds, type Lesson } from './lesson'
import type { Sys } from './sys'

export type PricedLesson = Pick<Lesson, 'ID' | 'Title' | 'Feeid' | 'Price'>

/** The keys of the price list: the `Vstring` of its rows in the system table. */
export type PriceKey = 'lesson' | 'cartoon' | 'timbre' | 'timbreyear'

/** Returns a price of the price list, in yuan, if it has one. An empty price is stored as 0, at which no voice is sold. */
export function findListPrice(priceList: readonly Pick<Sys, 'Vstring' | 'Vinteger'>[], key: PriceKey): number | undefined {
  const price = priceList.find(({ Vstring }) => Vstring === key)?.Vinteger
  return key === 'lesson' ? price : price || undefined
}

/** What lessons cost, in yuan. A premium one without a price of its own costs the list price, as charged ones do. */
const prices: Record<FeeKind, (price: number, listPrice: number) => number> = {
  [feeKinds.free]: () => 0,
  [feeKinds.public]: () => 0,
  [feeKinds.charged]: (_, listPrice) => listPrice,
  [feeKinds.premium]: (price, listPrice) => price || listPrice,
}
export const lessonPrice = ({ Feeid, Price }: Pick<Lesson, 'Feeid' | 'Price'>, listPrice: number) =>
  prices[Feeid as FeeKind]?.(Price, listPrice) ?? 0

/** Returns what lessons cost together, in yuan, rounded to fen. */
export const totalPrice = (lessons: readonly PricedLesson[], listPrice: number) =>
  Math.round(100 * lessons.reduce((sum, lesson) => sum + lessonPrice(lesson, listPrice), 0)) / 100

/** The kinds of orders, each with its title: lessons, a new cloned voice, and one more year of a voice. */
export const orderSubjects = { lesson: '购买课程', timbre: '购买音色', timbreyear: '音色续费' } as const
export type OrderKind = keyof typeof orderSubjects

/** Returns the kind of a voice's next order. A voice gets its `Speakerid` with its first payment. */
export const timbreKind = ({ Speakerid }: { Speakerid: string }): OrderKind => (Speakerid ? 'timbreyear' : 'timbre')

/** Returns what an order for a voice costs, in yuan: a year of upkeep, and the first time also the base fee. */
export const timbrePrice = (kind: OrderKind, base: number, upkeep: number) => (kind === 'timbre' ? base + upkeep : upkeep)

/** The payment gateways accept no longer order number. */
export const maxOrderNumberLength = 64

/** Returns the number of an order: the local time without leading zeros and with January as 0, the buyer, and what he buys. */
export function orderNumber(time: Date, userid: number, kind: OrderKind, ids: readonly number[]): string {
  const parts = [time.getFullYear(), time.getMonth(), time.getDate(), time.getHours(), time.getMinutes(), time.getSeconds()]
  return `${parts.join('')}${userid}${kind}${ids.join('_')}`
}

/** Returns what an order number buys, or undefined unless it is a well-formed number of that buyer. */
export function parseOrderNumber(text: string, userid: number): { kind: OrderKind; ids: number[] } | undefined {
  const [, kind, ids] = new RegExp(`^\\d{9,14}${userid}([a-z]+)(\\d+(?:_\\d+)*)$`).exec(text) ?? []
  if (!kind || !Object.hasOwn(orderSubjects, kind) || text.length > maxOrderNumberLength) return undefined
  return { kind: kind as OrderKind, ids: ids!.split('_').map(Number) }
}

/** A catalogue sells only premium lessons: an author gives all others to his students without paying. */
export const premiumLessons = (lessons: readonly PricedLesson[]) => lessons.filter(({ Feeid }) => Feeid === feeKinds.premium)

/** Returns the text that tells an author what the lessons that he ticked cost. The caller ends its last sentence. */
export function priceText(lessons: readonly PricedLesson[], listPrice: number): string {
  const premium = premiumLessons(lessons)
  const lines = premium.map((lesson) => `${lesson.Title}：${lessonPrice(lesson, listPrice)} 元`)
  return [
    `你选择了${lessons.length}门课程。`,
    lines.length ? `其中版权课程价格为：${lines.join('、')}。` : '',
    lessons.some(({ Feeid }) => Feeid === feeKinds.free || Feeid === feeKinds.public) ? '其它课程不收费。' : '',
    `总价是：${totalPrice(premium, listPrice)} 元。有效期1年`,
  ].join('')
}
