import { checkKeepsSettings } from '../access/students'
import type { ServerContext } from '../db/context'
import { type Call, refuse } from '../http/endpoint'
import { int, type Keys } from '../http/values'

/** What learning steps and scenes are set for: a user, 0 for everybody, and a lesson, 0 for every one. */
export interface Pair {
  Userid: number
  Lessonid: number
}

/** Returns the pair that a request names; refuses if the caller may not keep its settings. */
export function permittedPair(context: ServerContext, { user, body }: Call<Keys<'userid' | 'lessonid'>>): Pair {
  const pair = { Userid: int(body.userid), Lessonid: int(body.lessonid) }
  checkKeepsSettings(context, user, pair)
  return pair
}

/** Refuses a pair whose user or lesson is missing, and one that names neither. */
export function checkPairExists({ tables }: ServerContext, { Userid, Lessonid }: Pair) {
  if (Userid && !tables.users.get(Userid)) refuse('找不到学生！')
  if ((Lessonid || !Userid) && !tables.lessons.get(Lessonid)) refuse('课程不存在！')
}
