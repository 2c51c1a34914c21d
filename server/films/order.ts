import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'
import { idsOf } from '../http/values'
import { actsFor } from '../access/users'

/** Returns the list with the named members in their new order; the others stay where they are. */
function reordered(all: readonly number[], named: readonly number[]): number[] {
  const moved = [...new Set(named)].filter((id) => all.includes(id))
  const slots = new Set(moved)
  return all.map((id) => (slots.has(id) ? moved.shift()! : id))
}

/** Reorders the lessons of the film that the user last looked at. */
export function orderFilm(context: ServerContext, user: Caller, lids: unknown) {
  const { films, users } = context.tables
  const film = films.get(users.get(user.ID)!.Filmid)
  if (!film || !actsFor(context, user, film.Userid)) refuse('找不到电影！')
  films.update(film.ID, { Lids: reordered(idsOf(film.Lids), idsOf(lids)).join() })
}
