// What was sold stays with those who bought it: a deleted lesson lives on until the time of its last buyer is over.
import { rightRules } from '../../records/authorize'
import { feeKinds } from '../../records/lesson'
import { orderStates } from '../../records/pay'
import type { ServerContext } from '../db/context'
import { isLessonGrant } from '../db/tables'
import { done } from '../http/endpoint'
import { keepReply } from '../http/firstReplies'
import { inPieces } from '../http/turns'
import { idsOf } from '../http/values'
import { hideLessons, removeLessons } from './unfinished'

/** The `Cid` of lessons that are deleted for all but their buyers. */
const authorOfSold = -2

/** The gateways repeat a notice for a day, so an order that was given up may still turn out to be paid. */
const lateNoticeMs = 2 * 86_400_000

/** Returns those of the lessons that somebody has bought, or may still be paying for. */
export function soldLessons({ store }: ServerContext, lessons: readonly number[]) {
  const read = <T>(sql: string, ...values: unknown[]) =>
    store.db
      .prepare(sql)
      .pluck()
      .all(...values) as T[]
  const [now, recently] = [0, lateNoticeMs].map((ago) => new Date(Date.now() - ago).toISOString())
  const bought = 'SELECT Lessonid FROM pay WHERE Lessonid IN (SELECT value FROM json_each(?)) AND Tdate > ?'
  const ordered = `SELECT body FROM payorder WHERE kind = 'lesson'
    AND (status IN (${orderStates.waiting}, ${orderStates.replaced}) OR status = ${orderStates.failed} AND cdate > ?)`
  const sold = new Set([...read<number>(bought, JSON.stringify(lessons), now), ...read<string>(ordered, recently).flatMap(idsOf)])
  return lessons.filter((id) => sold.has(id))
}

export const countBuyers = ({ store }: ServerContext, lessons: readonly number[]) =>
  store.db
    .prepare('SELECT count(DISTINCT Userid) FROM pay WHERE Lessonid IN (SELECT value FROM json_each(?)) AND Tdate > ?')
    .pluck()
    .get(JSON.stringify(lessons), new Date().toISOString()) as number

/** Takes lessons from their author, from the platform and from everybody who was granted them. The buyers' right is all that is left. */
function keepForBuyers({ store, tables }: ServerContext, lessons: readonly number[]) {
  tables.lessons.updateWhere({ ID: lessons }, { Cid: authorOfSold, Classify: 0, Feeid: feeKinds.premium })
  store.db
    .prepare(
      `DELETE FROM authorize WHERE Did IN (SELECT value FROM json_each(?)) AND Rule = ${rightRules.allow} AND ${isLessonGrant}`,
    )
    .run(JSON.stringify(lessons))
}

/** Deletes lessons, the sold ones for all but their buyers, and returns the reply. */
export async function deleteLessons(context: ServerContext, lessons: readonly number[]) {
  const sold = soldLessons(context, lessons)
  const unsold = lessons.filter((id) => !sold.includes(id))
  const reply = context.store.transaction(() => {
    keepForBuyers(context, sold)
    return keepReply(done(`删除了${sold.length + hideLessons(context, unsold)}门课程！`))
  })
  await inPieces(removeLessons(context, unsold), context.store)
  return reply
}

/** Removes the deleted lessons that nobody has bought any more. */
export async function removeExpiredLessons(context: ServerContext) {
  const kept = context.tables.lessons.ids({ Cid: authorOfSold })
  if (!kept.length) return
  const sold = soldLessons(context, kept)
  const expired = kept.filter((id) => !sold.includes(id))
  await inPieces(removeLessons(context, expired), context.store)
}
