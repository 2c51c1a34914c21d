import type { LocationQuery, RouteLocationRaw } from 'vue-router'
import { backRoute } from '../play/backRoutes'

/** These query keys belong to the designer; the others are the state of the lists that led to it. */
const designerKeys = ['from0', 'itemid', 'itemtitle', 'lessontype', 'txtpic', 'txtpic0']

/** Returns the route to the screen that opened the designer, with its list state. */
export function designerBackRoute(query: LocationQuery): RouteLocationRaw {
  if (query.from0 !== 'itemmgmt') return backRoute(query)
  const listState = Object.fromEntries(Object.entries(query).filter(([key]) => !designerKeys.includes(key)))
  return { path: '/itemmgmt', query: { ...listState, type: query.lessontype } }
}
