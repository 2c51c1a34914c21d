// What can be bought: what each kind costs, and what its payment gives.
import { randomUUID } from 'node:crypto'
import type { PayOrder } from '../../records/pay'
import { findListPrice, type OrderKind, type PriceKey, timbreKind, timbrePrice, totalPrice } from '../../records/prices'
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

function yearAfter(start: string) {
  const end = new Date(start)
  end.setUTCFullYear(end.getUTCFullYear() + 1)
  return end.toISOString()
}

/** Records the purchases of a paid order. What was deleted since the order is recorded too, as the trace of the money. */
export function deliver({ tables: { lessons, pays, timbres } }: ServerContext, { Userid, kind, body }: PayOrder) {
  const now = new Date().toISOString()
  const yearFrom = (Fdate: string) => ({ Userid, Cdate: now, Fdate, Tdate: yearAfter(Fdate) })
  for (const id of idsOf(body)) {
    if (kind === 'lesson') {
      pays.insert({ ...yearFrom(now), Lessonid: id, Ownerid: lessons.get(id)?.Ownerid })
      continue
    }
    // A voice's new year begins where its paid time ends.
    const timbre = timbres.get(id)
    const period = yearFrom(timbre?.Payto && new Date(timbre.Payto) > new Date(now) ? timbre.Payto : now)
    pays.insert({ ...period, Timbreid: id })
    timbres.update(id, { Payto: period.Tdate, Speakerid: timbre?.Speakerid || randomUUID() })
  }
}
