import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'
import { idsOf } from '../http/values'
import { actsFor } from '../access/users'

/** Puts some of a list's members in a new order; the others keep their places. */
function reordered(all: readonly number[], named: readonly number[]): number[] {
  const moved = [...new Set(named)].filter((id) => all.includes(id))
  const places = new Set(moved)
  return all.map((id) => (places.has(id) ? moved.shift()! : id))
}

/** Orders the lessons of the film that somebody looked at last. */
export function orderFilm(context: ServerContext, user: Caller, lids: unknown) {
  const { films, users } = context.tables
  const film = films.get(users.get(user.ID)!.Filmid)
  if (!film || !actsFor(context, user, film.Userid)) refuse('找不到电影！')
  films.update(film.ID, { Lids: reordered(idsOf(film.Lids), idsOf(lids)).join() })
}
