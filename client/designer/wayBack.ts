import type { LocationQuery, RouteLocationRaw } from 'vue-router'
import { backRoute } from '../play/backRoutes'

/** To the screen that opened the designer, at the place where it stood. */
export function wayBack(query: LocationQuery, lid: number): RouteLocationRaw {
  if (query.from0 !== 'itemmgmt') return backRoute(query, lid)
  // These tell the designer what to show; the rest is the place of the lists before it.
  const { from0, itemid, itemtitle, lessontype, txtpic, txtpic0, ...place } = query
  return { path: '/itemmgmt', query: { ...place, type: lessontype } }
}
