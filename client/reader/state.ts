import { computed, reactive, ref, shallowRef } from 'vue'
import { type Item, isPlacedPage, pageTypes } from '../../records/item'
import type { Item0 } from '../../records/item0'
import { common, type PaneName } from '../core/common'
import { shuffled } from '../core/shuffle'
import { getCorrectItem } from './answers'
import { live, reading } from './reading'

/** What one pane shows and reads. */
export function readerState(pane: PaneName) {
  const currentPage = ref(1)
  const total = computed(() => reading.lesson?.itemvs?.length ?? 0)
  const runItem = computed<Item | undefined>(() => reading.lesson?.itemvs?.[currentPage.value - 1])

  /** found elements of an ordering page; they stand first */
  const found = ref<number[]>([])
  const elements = computed(() => (runItem.value ? arranged(runItem.value).map(live) : []))

  function arranged(page: Item): Item0[] {
    const items = page.itemvs ?? []
    if (isPlacedPage(page.Type)) return items
    const order = reading.shuffled.get(page.ID) ?? []
    // On a relation page every answer starts open, whatever was stored.
    const answers = page.Type === pageTypes.relation ? items.map((element) => ({ ...element, Correct: 2 })) : items
    const place = (element: Item0) => {
      const first = found.value.indexOf(element.ID)
      return first < 0 ? found.value.length + order.indexOf(element.ID) : first
    }
    return answers.toSorted((a, b) => place(a) - place(b))
  }

  const currentID = ref(0)
  const staticID = ref(0)

  const state = reactive({
    pane,
    currentPage,
    total,
    runItem,
    /** the page's dynamic elements, or its answers, as they stand now */
    elements,
    found,
    /** ID of the element being read or answered, 0 for the page itself */
    currentID,
    runItem0: computed(() => elements.value.find(({ ID }) => ID === currentID.value)),
    /** ID of the static element whose sound is heard */
    staticID,
    /** the part of the sound that is spoken: -1 just before it starts */
    haveread: 0,
    havereadst: 0,
    /** 1 stopped, 0 playing on by itself */
    stay: 1,
    /** read or answered since the page was entered */
    readedItem: new Set<number>(),
    /** right answers still to be found */
    items0: shallowRef<Item0[]>([]),
    /** 0 a star can be earned, 1 forfeited, 2 earned and its effects run */
    showstar: 0,
    starEffect: 0,
    medalEffect: 0,
    repeatL: common.repeatL,
    repeatP: 0,
    repeatI: 0,
    /** the element whose effect face shows */
    effectID: 0,
    /** elements whose first face gave way */
    hidden: new Set<number>(),
    scale: common.scale,
    Heightscale: common.heightscale / 100,
    positionLeft: 0,
    positionTop: 0,
  })

  /** A page as it is when it is entered. */
  function showPage(page: number) {
    state.currentPage = Math.min(Math.max(1, page), total.value)
    const item = runItem.value
    if (!item) return
    if (!isPlacedPage(item.Type) && !reading.shuffled.has(item.ID)) {
      reading.shuffled.set(item.ID, shuffled((item.itemvs ?? []).map(({ ID }) => ID)))
    }
    Object.assign(state, { currentID: 0, staticID: 0, found: [], effectID: 0, showstar: 0, starEffect: 0, medalEffect: 0 })
    state.repeatI = common.repeatI + common.repeatIf
    state.items0 = getCorrectItem(item)
  }

  return { state, showPage }
}
export type ReaderState = ReturnType<typeof readerState>['state']
