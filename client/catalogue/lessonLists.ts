import { computed, proxyRefs, type Ref, shallowRef, watch } from 'vue'
import type { ListPage } from '../../records/record'
import { useList } from '../kit/list'
import { useSwipe } from '../kit/swipe'
import type { CatalogueLesson } from './catalogueLessons'
import type { CatalogueQuery } from './useCatalogueQuery'

// Catalogues filter what the server sent, by fee kind or folder, before they page it. So one list loads, another pages.

/**
 * Holds the reply to the latest request for lessons. `lessons` is undefined until a reply has arrived, and `found` unless that is
 * one page: then it is the number of all lessons.
 */
export function useLoadedLessons(load: () => Promise<CatalogueLesson[] | ListPage<CatalogueLesson>>) {
  const list = useList({ filter: {}, load })
  const discarded = shallowRef(list.pvData)
  return proxyRefs({
    lessons: computed(() => (list.pvData === discarded.value ? undefined : list.pvData)),
    found: computed(() => (list.pvData === discarded.value ? undefined : list.found)),
    failed: computed(() => list.state === 'failed'),
    isCutOff: computed(() => list.isCutOff),
    load: list.load,
    turnPage: list.turnPage,
    /** Hides the lessons until the next reply, so that a failed load doesn't leave them under another tab or film. */
    clear: () => void (discarded.value = list.pvData),
  })
}
export type LoadedLessons = ReturnType<typeof useLoadedLessons>

/**
 * Pages and ticks over the given lessons, which are one page of the number `found` if there is one. The page follows the route
 * query, and a swipe turns it.
 */
export function usePagedLessons(
  lessons: Readonly<Ref<CatalogueLesson[]>>,
  query: CatalogueQuery,
  found?: () => number | undefined,
) {
  const list = useList<CatalogueLesson, object>({ filter: {}, currentPage: query.currentPage, pagesize: query.pagesize })
  watch(lessons, (rows) => Object.assign(list, { pvData: rows, found: found?.() }), { immediate: true })

  watch([() => query.currentPage, () => query.pagesize], ([currentPage, pagesize]) =>
    Object.assign(list, { pagesize, currentPage }),
  )
  watch([() => list.currentPage, () => list.pagesize], ([page, size]) => {
    if (size !== query.pagesize) query.update({ lcurrentpage: page, lpagesize: size })
    else if (page !== query.currentPage) query.update({ lcurrentpage: page })
  })

  useSwipe(list)
  return list
}
