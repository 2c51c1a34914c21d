import type { ServerContext } from '../db/context'
import { visibleToStudent } from '../access/lessons'

/** Returns the IDs of the pages that a user gets of a lesson, in their order, as a comma list. */
export function pagesFor(context: ServerContext, userid: number, lessonid: number): string {
  const { users, items } = context.tables
  const user = users.get(userid)
  const pages = items.where({ Lid: lessonid, Pid: 0 })
  return (user ? visibleToStudent(context, user, pages) : pages).map(({ ID }) => ID).join()
}

/**
 * Notes in a user's results of a lesson to which pages their drawings belong, where older results lack that. It is called
 * before other pages are withheld from him, as the drawings are in the order of those that he gets now.
 */
export function keepDrawnPages(context: ServerContext, { Userid, Lessonid }: { Userid: number; Lessonid: number }) {
  context.tables.results.updateWhere({ Userid, Lessonid, Pages: '' }, { Pages: pagesFor(context, Userid, Lessonid) })
}
