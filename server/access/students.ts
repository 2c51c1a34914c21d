// Permissions on what is set for a student or a lesson: learning steps and films.
import type { Film } from '../../records/film'
import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'
import { mayChangeLessons } from './lessons'
import { actsFor } from './users'

/** A user's settings are kept by those who act for him. With `Userid` 0 they are a lesson's own, and kept by its author. */
export function checkKeepsSettings(
  context: ServerContext,
  user: Caller,
  { Userid, Lessonid }: { Userid: number; Lessonid: number },
) {
  if (!(Userid ? actsFor(context, user, Userid) : mayChangeLessons(context, user, [Lessonid]))) refuse('没有权限！')
}

/** Returns a film of the caller or of somebody he acts for. A missing film and a foreign one get the same refusal. */
export function filmOrRefuse(context: ServerContext, user: Caller, id: number): Film {
  const film = context.tables.films.get(id)
  return film && actsFor(context, user, film.Userid) ? film : refuse('找不到电影！')
}
