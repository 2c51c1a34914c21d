import { computed, proxyRefs, shallowRef, watch } from 'vue'
import { useRoute } from 'vue-router'
import type { Film } from '../../records/film'
import { fromLesson } from '../catalogue/catalogueLessons'
import { useCatalogueQuery } from '../catalogue/useCatalogueQuery'
import { getFilmLessons, getFilmTitles } from '../core/api/film'
import { common } from '../core/common'

/** The films of a student, or without `kidid` the user's own. The route's `filmid` names the one shown; by default it is the first. */
export function useFilms(kidid?: number) {
  const route = useRoute()
  const query = useCatalogueQuery(() => 'filmid')
  /** It is undefined until the first reply has arrived. */
  const all = shallowRef<Film[]>()
  const find = (id?: number) => all.value?.find(({ ID }) => ID === id)
  /** The film stays when another one becomes the first. */
  const shown = computed<Film | undefined>((before) => find(query.folder) ?? find(before?.ID) ?? all.value?.[0])
  const lessonIDs = computed(() => new Set(shown.value?.Lids.split(',').map(Number)))
  watch(shown, (film) => (common.filmid = film?.ID ?? 0))

  /** A player that is left names its lesson in `filmlid0`. That is newer than the stored resume point, if it is of this film. */
  const resumeID = computed(() => {
    const left = Number(route.query.filmlid0)
    return left && lessonIDs.value.has(left) ? left : (shown.value?.Lid0 ?? 0)
  })

  return proxyRefs({
    all,
    shown,
    resumeID,
    query,
    /** The keys that players need to lead back to the film. */
    returnKeys: computed((): Record<string, string> =>
      shown.value ? { filmid: String(shown.value.ID), filmtitle: shown.value.Title } : {},
    ),
    resumeMark: ({ ID }: { ID: number }) => (ID === resumeID.value ? '上次播放' : undefined),
    has: (lessonID: number) => lessonIDs.value.has(lessonID),
    load: async () => void (all.value = await getFilmTitles(kidid)),
    show: (filmid: number) => query.update({ filmid, filmtitle: '', filmlid0: '', lcurrentpage: '' }),
    loadLessons: async (searchText: string) =>
      shown.value ? (await getFilmLessons(shown.value.ID, searchText)).map(fromLesson) : [],
  })
}
export type Films = ReturnType<typeof useFilms>
