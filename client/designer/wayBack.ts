import type { LocationQuery, RouteLocationRaw } from 'vue-router'
import { backRoute } from '../play/backRoutes'

/** These tell the designer what to show; the rest is the place of the lists before it. */
const own = ['from0', 'itemid', 'itemtitle', 'lessontype', 'txtpic', 'txtpic0']

/** To the screen that opened the designer, at the place where it stood. */
export function wayBack(query: LocationQuery, lid: number): RouteLocationRaw {
  if (query.from0 !== 'itemmgmt') return backRoute(query, lid)
  const place = Object.fromEntries(Object.entries(query).filter(([key]) => !own.includes(key)))
  return { path: '/itemmgmt', query: { ...place, type: query.lessontype } }
}
