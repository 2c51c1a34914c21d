import { computed, markRaw, reactive, ref, shallowRef } from 'vue'
import { isPlacedPage, type Item } from '../../../records/item'
import { isPause, type Item0 } from '../../../records/item0'
import { playStates } from '../../../records/playback'
import { common, type PaneName } from '../../core/common'
import { shuffled } from '../../core/shuffle'
import { getCorrectItem, taskOn, unanswered } from '../../play/pageKinds'
import { type Answers, answersOn, type Changes, changesOn, toFind } from './answers'
import { cueVideoOf } from './cues'
import { atRest } from './play'
import { reading, withWords } from './reading'

/** The `Correct` of an element while its keyboard is open. It is never stored. */
const beingAnswered = 3
export const isBeingAnswered = (element?: Pick<Item0, 'Correct'>) => element?.Correct === beingAnswered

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
  /** seconds since the star was earned on this visit of the page, -1 while it wasn't */
  starEffect: -1,
  /** two-second ticks since the star or the page's start */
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
  /** all that was given when the page was entered */
  const before = shallowRef<Answers>([])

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
    /** what the child has given on the page, and what of it since he came here */
    given: computed((): Answers => (runItem.value ? answersOn(runItem.value, reading.answers) : [])),
    givenNow: computed((): Answers => state.given.filter((answer) => !before.value.includes(answer))),
    /** The page asks for answers, and waits for none of them. */
    isSolved: computed((): boolean => {
      const page = runItem.value
      return !!page && getCorrectItem(page).length > 0 && !toFind(page, state.given).length
    }),
    /** IDs of the elements that he has heard or answered */
    touched: computed(
      (): ReadonlySet<number> => new Set(state.given.filter(({ verdict }) => verdict !== 'early').map(({ id }) => id)),
    ),
    /**
     * While an element is asked anew, what was given there doesn't show. The map is plain, since hundreds of elements look themselves
     * up in it.
     */
    changes: computed((): ReadonlyMap<number, Changes> => {
      const given = state.given.filter(({ id }) => id !== state.askedID)
      return markRaw(runItem.value ? changesOn(runItem.value, given) : new Map())
    }),
    /** the page's dynamic elements or answers as they stand there */
    elements: computed((): (Item0 & Changes)[] => (runItem.value ? inDisplayOrder(runItem.value).map(asItStands) : [])),
    runItem0: computed((): Item0 | undefined => state.elements.find(({ ID }) => ID === state.currentID)),
    /** autoplay runs in this pane */
    playing: computed(() => common.stay === playStates.playing && common.activewindow === pane),
    /** the fraction of the sound that has played, -1 just before it starts; `havereadst` is that of a static element */
    haveread: 0,
    havereadst: 0,
    /** how often the lesson, the page and the element are still to be repeated */
    repeatL: common.repeatL,
    repeatP: common.repeatP,
    repeatI: 0,
  })

  function asItStands(element: Item0): Item0 & Changes {
    if (element.ID === state.askedID) return { ...element, Correct: beingAnswered }
    const Correct = isPause(element) ? reading.pauses.get(element.ID) : undefined
    const changes = state.changes.get(element.ID) ?? (Correct !== undefined && { Correct })
    return changes ? { ...element, ...changes } : element
  }

  function inDisplayOrder(page: Item): Item0[] {
    const items = (page.itemvs ?? []).map((element) => unanswered(page, element))
    if (isPlacedPage(page.Type)) return items
    // What was put in order stands first.
    const isPlaced = (id: number) => items.some((each) => each.ID === id && taskOn(page, each) === 'order')
    const found = state.given.filter(({ id, verdict }) => verdict === 'right' && isPlaced(id)).map(({ id }) => id)
    const order = [...new Set([...found, ...(reading.shuffled.get(page.ID) ?? [])])]
    return items.toSorted((a, b) => order.indexOf(a.ID) - order.indexOf(b.ID))
  }

  function showPage(page: number) {
    state.currentPage = Math.min(Math.max(1, page), total.value)
    Object.assign(state, initialPageState(), { play: { ...atRest, mode: state.play.mode } })
    before.value = reading.answers
    state.repeatI = common.repeatI + common.repeatIf
    const item = runItem.value
    if (!item) return
    if (!isPlacedPage(item.Type) && !reading.shuffled.has(item.ID)) {
      reading.shuffled.set(item.ID, shuffled((item.itemvs ?? []).map(({ ID }) => ID)))
    }
    state.videoID = cueVideoOf(item)?.ID ?? 0
  }

  return { state, showPage }
}
export type ReaderState = ReturnType<typeof readerState>['state']

/** Returns the right answers still to be found. A page that was finished can be answered again. */
export function stillToFind({ runItem, given, givenNow }: ReaderState): Item0[] {
  const open = toFind(runItem!, given)
  return open.length ? open : toFind(runItem!, givenNow)
}

/** Returns whether a wrong choice has cost the page its star, which it had not earned before. */
export const isStarForfeited = ({ runItem, givenNow }: ReaderState) =>
  !isPlacedPage(runItem!.Type) &&
  !reading.getstars.includes(runItem!.ID) &&
  givenNow.some(({ verdict, Title }) => (verdict === 'wrong' || verdict === 'early') && Title === undefined)

/** Returns whether the child misses a star that the page would have shown. */
export const isStarMissed = (state: ReaderState) =>
  isStarForfeited(state) && !!state.runItem!.itemvstars?.some(({ Star }) => Star > 0)
