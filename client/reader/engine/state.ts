import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { type Item, isPlacedPage, pageTypes } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { common, type PaneName } from '../../core/common'
import { shuffled } from '../../core/shuffle'
import { getCorrectItem } from './answers'
import { cueVideoOf } from './cues'
import { live, reading } from './reading'

/** A page as it is when it is entered. */
const entered = () => ({
  /** ID of the element being read or answered, 0 for the page itself */
  currentID: 0,
  /** ID of the static element whose sound is heard */
  staticID: 0,
  /** the element whose effect face shows */
  effectID: 0,
  /** found elements of an ordering page; they stand first */
  found: [] as number[],
  /** 0 a star can be earned, 1 forfeited, 2 earned and its effects run */
  showstar: 0,
  /** seconds since the star was earned, and ticks of two seconds since the page was entered or its star earned */
  starEffect: 0,
  medalEffect: 0,
  /** the video whose cues play, 0 for none, and how far it is in seconds */
  videoID: 0,
  videoTime: 0,
  videoOver: false,
})

/** What one pane shows and reads. */
export function readerState(pane: PaneName) {
  const currentPage = ref(1)
  const total = computed(() => reading.lesson?.itemvs?.length ?? 0)
  const runItem = computed<Item | undefined>(() => reading.lesson?.itemvs?.[currentPage.value - 1])

  const state = reactive({
    pane,
    currentPage,
    total,
    runItem,
    ...entered(),
    /** the page's dynamic elements, or its answers, as they stand now */
    elements: computed((): Item0[] => (runItem.value ? arranged(runItem.value).map(live) : [])),
    runItem0: computed((): Item0 | undefined => state.elements.find(({ ID }) => ID === state.currentID)),
    /** this pane plays on by itself */
    playing: computed(() => common.stay === 0 && common.activewindow === pane),
    /** the part of the sound that is spoken: -1 just before it starts; of the page and its elements, and of static elements */
    haveread: 0,
    havereadst: 0,
    /** read or answered since the page was entered */
    readedItem: new Set<number>(),
    /** right answers still to be found */
    items0: shallowRef<Item0[]>([]),
    /** how often the lesson, the page and the element are still to be repeated */
    repeatL: common.repeatL,
    repeatP: common.repeatP,
    repeatI: 0,
  })

  // Settings made while a lesson plays count from here on.
  watch(
    () => ({ repeatL: common.repeatL, repeatP: common.repeatP }),
    (repeats) => Object.assign(state, repeats),
  )

  function arranged(page: Item): Item0[] {
    const items = page.itemvs ?? []
    if (isPlacedPage(page.Type)) return items
    const order = [...new Set([...state.found, ...(reading.shuffled.get(page.ID) ?? [])])]
    // On a relation page every answer starts open, whatever was stored.
    const answers = page.Type === pageTypes.relation ? items.map((element) => ({ ...element, Correct: 2 })) : items
    return answers.toSorted((a, b) => order.indexOf(a.ID) - order.indexOf(b.ID))
  }

  function showPage(page: number) {
    state.currentPage = Math.min(Math.max(1, page), total.value)
    Object.assign(state, entered())
    state.repeatI = common.repeatI + common.repeatIf
    const item = runItem.value
    if (!item) return
    // All are to be put in order again.
    if (item.Type === pageTypes.ordering) item.itemvs?.forEach(({ ID }) => state.readedItem.delete(ID))
    if (!isPlacedPage(item.Type) && !reading.shuffled.has(item.ID)) {
      reading.shuffled.set(item.ID, shuffled((item.itemvs ?? []).map(({ ID }) => ID)))
    }
    state.items0 = getCorrectItem(item)
    state.videoID = cueVideoOf(item)?.ID ?? 0
  }

  return { state, showPage }
}
export type ReaderState = ReturnType<typeof readerState>['state']
