import { computed, reactive, ref, shallowRef } from 'vue'
import { isJudgedPage, isPlacedPage, type Item, pageTypes } from '../../../records/item'
import { answerKinds, type Item0 } from '../../../records/item0'
import { playStates } from '../../../records/playback'
import { common, type PaneName } from '../../core/common'
import { shuffled } from '../../core/shuffle'
import { asksAnswer, getCorrectItem } from './answers'
import { cueVideoOf } from './cues'
import { isFilledIn, reading, withChanges, withWords } from './reading'

/** The values of `showstar`. A star that is `earned` was earned on this visit of the page, and its effects run. */
export const starStates = { available: 0, forfeited: 1, earned: 2 }

/** Returns the state of a page that was just entered. */
const initialPageState = () => ({
  /** ID of the element being read or answered, 0 for the page itself */
  currentID: 0,
  /** ID of the static element whose sound is heard */
  staticID: 0,
  /** the element whose effect face shows */
  effectID: 0,
  /** found elements of an ordering page; they stand first */
  found: [] as number[],
  /** IDs of the elements that were answered wrong on a keyboard, once for each time */
  missed: [] as number[],
  /** all right answers are found, on this visit or before, or were given up */
  isSolved: false,
  /** when the last right answer was found on this visit, in milliseconds; infinity before */
  solvedAt: Infinity,
  /** everything on a question page is found, or a reading page has been read to its end; see `completion.ts` */
  isComplete: false,
  /** The child came back to a page that he has solved. It stays until he turns it, or presses 播放. */
  staysOpen: false,
  /** The lesson has ended on this page. */
  isOver: false,
  /** An answer interrupted playing. It goes on by itself when all are found. */
  isInterrupted: false,
  /** the page's answer sound has yet to be heard after its last right answer */
  owesAnswerSound: false,
  /** see `starStates` */
  showstar: starStates.available,
  /** `starEffect` counts seconds since the star; `medalEffect` counts two-second ticks since the star or the page's start */
  starEffect: 0,
  medalEffect: 0,
  /** the video whose cues play, 0 for none, and how far it is in seconds */
  videoID: 0,
  videoTime: 0,
  videoOver: false,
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
    /** the page's dynamic elements or answers, with the changes that answers made */
    elements: computed((): Item0[] => (runItem.value ? inDisplayOrder(runItem.value).map(withChanges) : [])),
    runItem0: computed((): Item0 | undefined => state.elements.find(({ ID }) => ID === state.currentID)),
    /** autoplay runs in this pane */
    playing: computed(() => common.stay === playStates.playing && common.activewindow === pane),
    /** the fraction of the sound that has played, -1 just before it starts; `havereadst` is that of a static element */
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

  function inDisplayOrder(page: Item): Item0[] {
    const items = page.itemvs ?? []
    if (isPlacedPage(page.Type)) return items
    const order = [...new Set([...state.found, ...(reading.shuffled.get(page.ID) ?? [])])]
    // On a relation page every answer starts open, whatever was stored.
    const answers =
      page.Type === pageTypes.relation ? items.map((element) => ({ ...element, Correct: answerKinds.readAloud })) : items
    return answers.toSorted((a, b) => order.indexOf(a.ID) - order.indexOf(b.ID))
  }

  /** Returns whether a right answer was chosen, typed, or matched with a partner. */
  function isFound(page: Item, answer: Item0): boolean {
    const isTyped = asksAnswer(answer) && !isJudgedPage(page.Type)
    return isTyped ? isFilledIn(answer) : state.readedItem.has(answer.ID)
  }

  function showPage(page: number) {
    state.currentPage = Math.min(Math.max(1, page), total.value)
    Object.assign(state, initialPageState())
    state.repeatI = common.repeatI + common.repeatIf
    const item = runItem.value
    if (!item) return
    // An ordering page starts afresh on every visit.
    if (item.Type === pageTypes.ordering) item.itemvs?.forEach(({ ID }) => state.readedItem.delete(ID))
    if (!isPlacedPage(item.Type) && !reading.shuffled.has(item.ID)) {
      reading.shuffled.set(item.ID, shuffled((item.itemvs ?? []).map(({ ID }) => ID)))
    }
    // What was found on an earlier visit still counts. A page that was finished can be answered again.
    const answers = getCorrectItem(item)
    const open = answers.filter((answer) => !isFound(item, answer))
    state.items0 = open.length ? open : answers
    state.isSolved = answers.length > 0 && !open.length
    state.isComplete = !isPlacedPage(item.Type) && !open.length
    // Where the navigation is hidden, nobody could turn it.
    state.staysOpen = state.isSolved && !reading.lesson!.Hidenav
    state.videoID = cueVideoOf(item)?.ID ?? 0
  }

  return { state, showPage }
}
export type ReaderState = ReturnType<typeof readerState>['state']

/** Pauses playing on a page that is read, for the child to answer. A question page waits for its answers anyway. */
export function pauseToAnswer(state: ReaderState) {
  if (!isPlacedPage(state.runItem!.Type)) return
  state.isInterrupted ||= state.playing && state.items0.length > 0
  common.stay = playStates.paused
}
