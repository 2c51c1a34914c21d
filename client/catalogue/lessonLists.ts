import { computed, type Ref, watch } from 'vue'
import { useList } from '../kit/list'
import { useSwipe } from '../kit/swipe'
import type { CatalogueLesson } from './catalogueLessons'
import type { CatalogueQuery } from './useCatalogueQuery'

// Catalogues filter what the server sent, by fee kind or folder, before they page it. So one list loads, another pages.

/** The reply to the latest request for lessons. `lessons` is undefined until the first reply has arrived. */
export function useLoadedLessons(load: () => Promise<CatalogueLesson[]>) {
  const list = useList({ filter: {}, load })
  const beforeFirstReply = list.pvData
  return { lessons: computed(() => (list.pvData === beforeFirstReply ? undefined : list.pvData)), load: list.load }
}

/** Pages and ticks over the given lessons. The page follows the route query, and a swipe turns it. */
export function usePagedLessons(lessons: Readonly<Ref<CatalogueLesson[]>>, query: CatalogueQuery) {
  const list = useList<CatalogueLesson, object>({ filter: {}, currentPage: query.currentPage, pagesize: query.pagesize })
  watch(lessons, (rows) => (list.pvData = rows), { immediate: true })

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
