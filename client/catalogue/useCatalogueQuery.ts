import { computed, reactive } from 'vue'
import { useRoute } from 'vue-router'
import { useQueryState } from '../core/queryState'
import type { Opener } from '../play/backRoutes'
import { allFolders } from './catalogueLessons'

/** The query key of the folder chosen in each tree: the platform's, the author's own, a student's, the favourites; or of the film. */
export type TreeKey = 'treeid' | 'treeid0' | 'treeid1' | 'treeid2' | 'filmid'

export const defaultPageSize = 20

/**
 * The state of a catalogue that the route query holds, so that it survives a reload and a visit to a player. Choosing
 * another tab or folder goes back to the first page.
 */
export function useCatalogueQuery(treeKey: () => TreeKey) {
  const route = useRoute()
  const replaceQuery = useQueryState()

  /** An empty value removes its key from the query. */
  function update(changes: Record<string, string | number>) {
    const query = Object.entries({ ...route.query, ...changes }).filter(([, value]) => value !== '')
    return replaceQuery(Object.fromEntries(query))
  }

  const text = (key: string) => String(route.query[key] ?? '')
  const folderQuery = (id: number) => ({ [treeKey()]: id === allFolders ? '' : id })

  return reactive({
    tabName: computed({ get: () => text('activename'), set: (activename) => update({ activename, lcurrentpage: '' }) }),
    searchText: computed({ get: () => text('searchtitle'), set: (searchtitle) => update({ searchtitle }) }),
    folder: computed({
      get: () => Number(route.query[treeKey()] ?? allFolders),
      set: (id) => update({ ...folderQuery(id), lcurrentpage: '' }),
    }),
    /** Unlike setting `folder`, it keeps the page. */
    changeFolder: (id: number) => update(folderQuery(id)),
    currentPage: computed(() => Number(route.query.lcurrentpage) || 1),
    pagesize: computed(() => Number(route.query.lpagesize) || defaultPageSize),
    update,
    /** Returns the query that another screen needs to lead back here. `from` is this screen's name. */
    returnQuery: (from: Opener) => ({ ...(route.query as Record<string, string>), from }),
  })
}
export type CatalogueQuery = ReturnType<typeof useCatalogueQuery>
