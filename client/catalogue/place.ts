import { computed, reactive, type Ref } from 'vue'
import { useRoute } from 'vue-router'
import { useQueryState } from '../core/queryState'
import { allFolders, type CatalogueLesson } from './catalogueLessons'

/** How the address calls the folder chosen in each tree: the platform's, one's own, a student's, the favourites. */
export type TreeKey = 'treeid' | 'treeid0' | 'treeid1' | 'treeid2'

/**
 * Where somebody is in a catalogue: the open tab, the folder of each tree, the search and the page. It stands in the
 * address.
 */
export function usePlace() {
  const route = useRoute()
  const keepPlace = useQueryState()

  /** An empty value leaves the address. */
  function go(changes: Record<string, string | number>) {
    const query = Object.entries({ ...route.query, ...changes }).filter(([, value]) => value !== '')
    void keepPlace(Object.fromEntries(query))
  }

  const text = (key: 'activename' | 'searchtitle') =>
    computed({ get: () => String(route.query[key] ?? ''), set: (value) => go({ [key]: value, lcurrentpage: '' }) })

  const folder = (key: () => TreeKey) =>
    computed({
      get: () => Number(route.query[key()] ?? allFolders),
      set: (id) => go({ [key()]: id === allFolders ? '' : id, lcurrentpage: '' }),
    })

  /** The pages of a list, for its pager and for the tiles of the page shown. */
  function pages(pvData: Ref<readonly CatalogueLesson[]>) {
    const pagesize = computed({ get: () => Number(route.query.lpagesize) || 20, set: (size) => go({ lpagesize: size }) })
    const within = (page: number) => Math.max(1, Math.min(page, Math.ceil(pvData.value.length / pagesize.value)))
    const currentPage = computed({
      get: () => within(Number(route.query.lcurrentpage) || 1),
      set: (page) => go({ lcurrentpage: within(page) }),
    })
    const rows = computed(() => pvData.value.slice((currentPage.value - 1) * pagesize.value, currentPage.value * pagesize.value))
    return reactive({ pvData, pagesize, currentPage, rows })
  }

  /** What a player needs to find the way back here. */
  const query = () => route.query as Record<string, string>
  return { text, folder, pages, query }
}
