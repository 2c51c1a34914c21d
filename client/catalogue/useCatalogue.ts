import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useSwipe } from '../kit/swipe'
import { feeTabs } from './fees'
import { usePlace } from './place'
import type { CatalogueLesson } from './catalogueLessons'
import type { Shelf } from './userShelves'

/**
 * The lessons of one shelf at a time, in pages, with those that are ticked. Besides the shelves themselves, every fee
 * kind among the platform's lessons has a tab.
 */
export function useCatalogue(shelves: readonly Shelf[], platform: Shelf) {
  const place = usePlace()
  const title = place.text('searchtitle')
  const activename = place.text('activename')
  const shelf = computed(
    () => shelves.find(({ value }) => value === activename.value) ?? (activename.value ? platform : shelves[0]!),
  )
  const folder = place.folder(() => shelf.value.treeKey)

  const lessons = shallowRef<CatalogueLesson[]>()
  const fees = computed(() => (shelf.value === platform ? feeTabs(lessons.value ?? []) : []))
  const fee = computed(() => fees.value.find(({ value }) => value === activename.value))
  const shown = computed(() => (lessons.value ?? []).filter(({ lesson }) => !fee.value || lesson?.Feeid === fee.value.Feeid))
  const tab = computed({ get: () => fee.value?.value ?? shelf.value.value, set: (name) => (activename.value = name) })

  const pages = place.pages(shown)
  useSwipe(pages)

  const ticks = ref(new Set<number>())
  const ticked = computed(() => shown.value.filter(({ ID }) => ticks.value.has(ID)))
  function tick({ ID }: CatalogueLesson) {
    if (!ticks.value.delete(ID)) ticks.value.add(ID)
  }
  const pageTicked = computed({
    get: () => pages.rows.length > 0 && pages.rows.every(({ ID }) => ticks.value.has(ID)),
    set: (on) => (ticks.value = new Set(on ? pages.rows.map(({ ID }) => ID) : [])),
  })

  let latest = 0
  async function load() {
    const mine = ++latest
    ticks.value.clear()
    const loaded = await shelf.value.loadLessons(title.value, folder.value)
    if (mine === latest) lessons.value = loaded
  }
  watch([shelf, folder, title], load, { immediate: true })

  const tabs = computed(() => [...shelves, ...fees.value])
  return reactive({ place, title, tabs, tab, shelf, folder, lessons, pages, ticks, ticked, tick, pageTicked, load })
}
