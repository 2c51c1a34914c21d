import type { ServerContext } from '../db/context'
import type { Caller } from '../http/endpoint'
import { idsOf } from '../http/values'
import { filmOrRefuse } from '../access/students'

/** Returns the list with the named members in their new order; the others stay where they are. */
function reordered(all: readonly number[], named: readonly number[]): number[] {
  const moved = [...new Set(named)].filter((id) => all.includes(id))
  const slots = new Set(moved)
  return all.map((id) => (slots.has(id) ? moved.shift()! : id))
}

/** Reorders the lessons of the film that the user last looked at. */
export function orderFilm(context: ServerContext, user: Caller, lids: unknown) {
  const { films, users } = context.tables
  const film = filmOrRefuse(context, user, users.get(user.ID)!.Filmid)
  films.update(film.ID, { Lids: reordered(idsOf(film.Lids), idsOf(lids)).join() })
}
