// What can be bought: what each kind costs, and what its payment gives.
import { randomUUID } from 'node:crypto'
import type { OwnedGoods, PayOrder } from '../../records/pay'
import { findListPrice, type OrderKind, type PriceKey, timbreKind, timbrePrice, totalPrice } from '../../records/prices'
import { pick } from '../../records/record'
import { sysNodes } from '../../records/sys'
import { mayBuy } from '../access/lessons'
import { timbreOrRefuse } from '../access/timbres'
import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'
import { idsOf } from '../http/values'
import { voiceCloning } from '../services/voiceCloning'

/** Returns what the goods cost the caller, in yuan. Refuses what is not for sale to him. */
export function priceOf(context: ServerContext, user: Caller, kind: OrderKind, ids: number[]): number {
  const { lessons, syss } = context.tables
  const priceList = syss.where({ Pid: sysNodes.prices, Dir: 0, Valid: 1 })
  const listPrice = (key: PriceKey) => findListPrice(priceList, key) ?? refuse('查不到价格！')

  if (kind === 'lesson') {
    const found = mayBuy(context, user, ids) ? lessons.where({ ID: ids }) : []
    return found.length === ids.length ? totalPrice(found, listPrice('lesson')) : refuse('所选的课程不能购买！')
  }
  const timbre = timbreOrRefuse(context, user, ids[0])
  if (!voiceCloning.service) refuse('没有设置声音复刻服务，请联系管理员！')
  if (!timbre.Valid) refuse('这个音色已被停用！')
  if (ids.length > 1 || kind !== timbreKind(timbre)) refuse('订单号错误！')
  return timbrePrice(kind, listPrice('timbre'), listPrice('timbreyear'))
}

const goodsColumns = { lesson: 'Lessonid', timbre: 'Timbreid', timbreyear: 'Timbreid' } as const

/** Returns the latest valid purchase of each of the goods by one of the buyers. */
export function ownedGoods({ tables }: ServerContext, buyers: readonly number[], kind: OrderKind, ids: number[]): OwnedGoods[] {
  const column = goodsColumns[kind]
  const goods: { ID: number; Title: string }[] = tables[kind === 'lesson' ? 'lessons' : 'timbres'].where({ ID: ids })
  const bought = tables.pays.where({ Userid: buyers, [column]: ids }, 'Tdate DESC')
  const valid = bought.filter(({ Tdate }) => Tdate && Tdate > new Date().toISOString())
  return goods.flatMap(({ ID: id, Title }) => {
    const latest = valid.find((purchase) => purchase[column] === id)
    return latest ? { ...pick(latest, ['ID', 'Lessonid', 'Timbreid', 'Tdate']), Title } : []
  })
}

/** Returns whether an order holds some of the goods. */
export const overlaps = (order: PayOrder, kind: OrderKind, ids: readonly number[]) =>
  goodsColumns[order.kind] === goodsColumns[kind] && idsOf(order.body).some((id) => ids.includes(id))

function yearAfter(start: string) {
  const end = new Date(start)
  end.setUTCFullYear(end.getUTCFullYear() + 1)
  return end.toISOString()
}

/**
 * Records the purchases of a paid order. A new year begins where the time that is paid already ends. What was deleted since the
 * order is recorded too, as the trace of the money.
 */
export function deliver(context: ServerContext, { Userid, kind, body }: PayOrder) {
  const { lessons, pays, timbres } = context.tables
  const now = new Date().toISOString()
  function yearAfterPaidTime(end: string | null | undefined) {
    const Fdate = end && new Date(end) > new Date(now) ? end : now
    return { Userid, Cdate: now, Fdate, Tdate: yearAfter(Fdate) }
  }
  for (const id of idsOf(body)) {
    if (kind === 'lesson') {
      const [owned] = ownedGoods(context, [Userid], kind, [id])
      pays.insert({ ...yearAfterPaidTime(owned?.Tdate), Lessonid: id, Ownerid: lessons.get(id)?.Ownerid })
      continue
    }
    const timbre = timbres.get(id)
    const period = yearAfterPaidTime(timbre?.Payto)
    pays.insert({ ...period, Timbreid: id })
    timbres.update(id, { Payto: period.Tdate, Speakerid: timbre?.Speakerid || randomUUID() })
  }
}
