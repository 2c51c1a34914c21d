import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { isPlacedPage, type Item } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { playStates } from '../../../records/playback'
import { common, type PaneName } from '../../core/common'
import { shuffled } from '../../core/shuffle'
import { getCorrectItem, isFilling, taskOn, unanswered } from '../../play/pageKinds'
import { beingAnswered, isMute, isChoice, readable } from './answers'
import { cueVideoOf } from './cues'
import { atRest, type PageFacts } from './play'
import { reading, withChanges, withWords, writingOn } from './reading'

/** The values of `showstar`. A star that is `earned` was earned on this visit of the page, and its effects run. */
export const starStates = { available: 0, forfeited: 1, earned: 2 }

/** Returns the state of a page that was just entered. */
const initialPageState = () => ({
  /** ID of the element being read or answered, 0 for the page itself */
  currentID: 0,
  /** ID of the static element whose sound is heard */
  staticID: 0,
  /** ID of the element whose keyboard is open */
  askedID: 0,
  /** the element whose effect face shows */
  effectID: 0,
  /** IDs of the elements that were answered wrong on a keyboard, once for each time */
  missed: [] as number[],
  /** all right answers are found, on this visit or before, or were given up */
  isSolved: false,
  /** see `starStates` */
  showstar: starStates.available,
  /** `starEffect` counts seconds since the star; `medalEffect` counts two-second ticks since the star or the page's start */
  starEffect: 0,
  medalEffect: 0,
  /** the video whose cues play, 0 for none, and how far it is in seconds */
  videoID: 0,
  videoTime: 0,
})

/** Creates the state of one pane: its page, and what is being read on it. */
export function readerState(pane: PaneName) {
  const currentPage = ref(1)
  const total = computed(() => reading.lesson?.itemvs?.length ?? 0)
  const runItem = computed((): Item | undefined => {
    const page = reading.lesson?.itemvs?.[currentPage.value - 1]
    return page && withWords(page)
  })

  const state = reactive({
    pane,
    currentPage,
    total,
    runItem,
    ...initialPageState(),
    /** what the page does */
    play: shallowRef(atRest),
    /** The child has begun with the lesson in some way. */
    hasBegun: false,
    /** the page's dynamic elements or answers, with the changes that answers made */
    elements: computed((): Item0[] => (runItem.value ? inDisplayOrder(runItem.value).map(withChanges).map(asAsked) : [])),
    runItem0: computed((): Item0 | undefined => state.elements.find(({ ID }) => ID === state.currentID)),
    /** autoplay runs in this pane */
    playing: computed(() => common.stay === playStates.playing && common.activewindow === pane),
    /** the fraction of the sound that has played, -1 just before it starts; `havereadst` is that of a static element */
    haveread: 0,
    havereadst: 0,
    /** see `reading.readedItem` */
    readedItem: computed(() => reading.readedItem),
    /** right answers still to be found */
    items0: shallowRef<Item0[]>([]),
    /** how often the lesson, the page and the element are still to be repeated */
    repeatL: common.repeatL,
    repeatP: common.repeatP,
    repeatI: 0,
  })

  const asAsked = (element: Item0) => (element.ID === state.askedID ? { ...element, Correct: beingAnswered } : element)

  function inDisplayOrder(page: Item): Item0[] {
    const items = (page.itemvs ?? []).map((element) => unanswered(page, element))
    if (isPlacedPage(page.Type)) return items
    // What was put in order stands first.
    const found = [...reading.readedItem].filter((id) => items.some((each) => each.ID === id && taskOn(page, each) === 'order'))
    const order = [...new Set([...found, ...(reading.shuffled.get(page.ID) ?? [])])]
    return items.toSorted((a, b) => order.indexOf(a.ID) - order.indexOf(b.ID))
  }

  function showPage(page: number) {
    state.currentPage = Math.min(Math.max(1, page), total.value)
    Object.assign(state, initialPageState(), { play: { ...atRest, mode: state.play.mode } })
    state.repeatI = common.repeatI + common.repeatIf
    const item = runItem.value
    if (!item) return
    if (!isPlacedPage(item.Type) && !reading.shuffled.has(item.ID)) {
      reading.shuffled.set(item.ID, shuffled((item.itemvs ?? []).map(({ ID }) => ID)))
    }
    noteFound()
    state.videoID = cueVideoOf(item)?.ID ?? 0
  }

  /** What was found on an earlier visit still counts. A page that was finished can be answered again. */
  function noteFound() {
    const item = runItem.value
    if (!item) return
    const answers = getCorrectItem(item)
    const open = answers.filter((answer) => !isFound(item, answer))
    state.items0 = open.length ? open : answers
    state.isSolved = answers.length > 0 && !open.length
  }
  // A record puts its answers on the page that is on show.
  watch(() => reading.filled, noteFound)

  return { state, showPage }
}
export type ReaderState = ReturnType<typeof readerState>['state']

/** Returns whether a right answer was found, in any pane. */
export const isFound = (page: Item, answer: Item0) =>
  (isFilling(taskOn(page, answer)) ? reading.filled : reading.readedItem).has(answer.ID)

/** Returns what the page in a pane says to `next`. */
export function pageFacts(state: ReaderState): PageFacts {
  const page = () => state.runItem!
  const task = (element: Item0) => taskOn(page(), element)
  const find = (id: number) => state.elements.find(({ ID }) => ID === id)!
  /** What is filled in is not asked again, and nothing is when the page is solved. */
  const isAnswered = (element: Item0) =>
    isFilling(task(element)) ? state.isSolved || reading.filled.has(element.ID) : state.isSolved && isChoice(element)
  const hasEmptyArea = () => isPlacedPage(page().Type) && !!page().itemvhands?.some((area) => !writingOn(area))
  const hasQuestion = () => !state.isSolved && state.items0.some((answer) => !isFound(page(), answer))
  return {
    get isPlaced() {
      return isPlacedPage(page().Type)
    },
    isSolved: () => state.isSolved,
    hasQuestion,
    asks: () => hasQuestion() || hasEmptyArea(),
    // Where the navigation is hidden, and in a film, such a page has always turned by itself.
    isOpenEnded: () =>
      !common.filmlist &&
      !common.showstaytiemI &&
      !reading.lesson?.Hidenav &&
      (isMute(page()) || state.elements.some((element) => task(element) === 'follow')),
    elementAfter(id) {
      if (!isPlacedPage(page().Type)) return undefined
      const rest = state.elements.slice(state.elements.findIndex(({ ID }) => ID === id) + 1)
      return readable(rest, Boolean(common.breaker0)).find((element) => !isAnswered(element))?.ID
    },
    current: () => (state.runItem0 ? state.currentID : 0),
    taskOf: (id) => task(find(id)),
    isAnswered: (id) => isAnswered(find(id)),
  }
}
