import type { House } from './house'
import { type Asker, idsOf, refuse } from './endpoint'
import { actsFor } from './people'

/** Puts some of a list's members in a new order; the others keep their places. */
function reordered(all: readonly number[], named: readonly number[]): number[] {
  const moved = [...new Set(named)].filter((id) => all.includes(id))
  const places = new Set(moved)
  return all.map((id) => (places.has(id) ? moved.shift()! : id))
}

/** Orders the lessons of the film that somebody looked at last. */
export function orderFilm(house: House, user: Asker, lids: unknown) {
  const { films, users } = house.tables
  const film = films.get(users.get(user.ID)!.Filmid)
  if (!film || !actsFor(house, user, film.Userid)) refuse('找不到电影！')
  films.update(film.ID, { Lids: reordered(idsOf(film.Lids), idsOf(lids)).join() })
}
