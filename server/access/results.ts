// Permissions on results: the saved records of what a user did in a lesson.
import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'
import { isMasterOf } from './classes'
import { mayPlay } from './lessons'
import { actsFor } from './users'

/** A user's results are read and deleted by those who act for him, and by the masters of his classes. */
export const keepsResultsOf = (context: ServerContext, user: Caller, owner: number) =>
  actsFor(context, user, owner) || isMasterOf(context, user, owner)

/**
 * Returns the user as whom the caller reads the lesson of somebody's results: himself if he may play it, else their owner, for
 * whom it may have closed since. He gets no other right to that lesson.
 */
export function readerOfResults(context: ServerContext, user: Caller, owner: number, lesson: number): Caller {
  if (!keepsResultsOf(context, user, owner)) refuse('没有权限查看学习记录！')
  if (mayPlay(context, user, [lesson])) return user
  const account = context.tables.users.get(owner)
  const hasResults = context.tables.results.ids({ Userid: owner, Lessonid: lesson }).length > 0
  if (!account || !hasResults) refuse('没有权限使用该课程！')
  return { ID: account.ID, Role: account.Role, device: 0 }
}

/** Notes that a user has got a lesson, so that he can save what he does in it even if it is taken back meanwhile. */
export function noteOpening({ store, tables }: ServerContext, { ID: Userid }: Caller, Lessonid: number) {
  const [known] = tables.openings.where({ Userid, Lessonid })
  const { Itemids = '' } = tables.selectlessons.where({ Userid, Lessonid })[0] ?? {}
  if (!Userid || known?.Itemids === Itemids) return
  if (known) store.tryWrite(() => tables.openings.update(known.ID, { Itemids }))
  else store.tryWrite(() => tables.openings.insert({ Userid, Lessonid, Itemids }))
}

/** Returns whether a user may save results of a lesson. Without this rule, the list of results would reveal any lesson. */
export const maySaveResults = (context: ServerContext, user: Caller, Lessonid: number) =>
  mayPlay(context, user, [Lessonid]) || context.tables.openings.ids({ Userid: user.ID, Lessonid }).length > 0
