import { computed, watch } from 'vue'
import { isReadingPage } from '../../../records/item'
import { answerKinds, isPause, type Item0 } from '../../../records/item0'
import { playStates } from '../../../records/playback'
import { common, type PaneName } from '../../core/common'
import { logFault } from '../../core/logFault'
import { stopEffects } from '../../play/narration'
import { isFilling, taskOn } from '../../play/pageKinds'
import { useTask } from '../../play/task'
import { type AnsweringHost, createAnswering } from './answering'
import { isBeingAnswered } from './answers'
import { createControls } from './controls'
import { createFilms } from './films'
import { createGridAnswers } from './gridAnswers'
import { registerPane } from './linkedPanes'
import { useMatching } from './matching'
import { createPerformer, type PerformingHost } from './perform'
import { atRest, type Happening, type Mode, next, type Play, running, wayOn } from './play'
import { changeElement, reading } from './reading'
import { useStars } from './stars'
import { pageFacts, type ReaderState, readerState } from './state'
import { createStaticElements, type LinkHost } from './staticElements'
import { createStepping } from './stepping'
import { createTurning, type TurningHost } from './turning'

/** What the engine needs from the screen around it. */
export interface ReaderHost extends AnsweringHost, PerformingHost, TurningHost, LinkHost {
  /** Asks whether to start again a lesson that was read to its end. */
  confirmRestart(): Promise<boolean>
  /** Leaves the lesson. */
  back(): void
}

/**
 * Assembles the engine of one pane and returns what its components use. What the page does is one value, `state.play`. Everything
 * that happens goes through `happen`, which asks `next` for the value after it, and lets that be heard and seen.
 */
export function useReader(pane: PaneName, host: ReaderHost) {
  const { state, showPage } = readerState(pane)
  const page = pageFacts(state)
  /** All that the page does runs in this one task, so that two voices never speak at once. */
  const performance = useTask()

  /** The window's own 播放 and 暂停 act on all panes. */
  const mode = (): Mode => (state.playing ? 'playing' : state.play.mode === 'playing' ? 'paused' : state.play.mode)

  /** what is heard, shown or asked */
  let now: ReturnType<typeof running>

  function happen(happening: Happening) {
    if (!state.runItem) return
    const before: Play = { ...state.play, mode: mode() }
    const play = next(before, happening, page)
    state.play = play
    state.hasBegun ||= isBeginning(happening)
    if (play.mode !== before.mode) common.stay = play.mode === 'playing' ? playStates.playing : playStates.paused
    if (play.step !== before.step && play.step.does === 'element') state.currentID = play.step.id
    if (play.aside?.does === 'answer') state.currentID = play.aside.id
    if (happening.what === 'silenced') state.effectID = 0
    films.follow(play, before, happening)
    if (running(play) === now) return
    now = running(play)
    performance.stop()
    if (now) performance.begin(performNow)
  }

  async function performNow(signal: AbortSignal) {
    if (now === state.play.step) state.staticID = 0
    // A fault of the code ends what it was doing, and not the lesson.
    await perform(now!, signal).catch((error: unknown) => signal.aborted || logFault(error))
    if (signal.aborted) return
    now = undefined
    happen({ what: 'ended' })
  }

  const films = createFilms(state, happen)
  const { clickLink, trigger } = createStaticElements(state, {
    host,
    happen,
    goToPage: (number) => turning.handleCurrentChange(number),
  })
  const stars = useStars(state, happen, trigger)
  const matching = useMatching(state, stars.setSMeffect)
  const answering = createAnswering(state, { host, happen, matching, ...stars })
  const turning = createTurning(state, {
    host,
    happen,
    mode,
    showPage(number) {
      showPage(number)
      matching.cancelPending()
      stars.resetForPage()
    },
    forgetAnswer: matching.restore,
  })
  const perform = createPerformer(state, {
    host,
    answering,
    happen,
    followLink: (element, byTap) => clickLink(element, false, byTap),
    turn: turning.turnBySelf,
  })
  registerPane(state, turning.turnTo)

  // What was asked may be answered in another pane, and the whiteboard may hand over the writing late.
  watch(
    () => state.play.step.does === 'asks' && !page.asks(),
    (isDone) => isDone && happen({ what: 'solved', praised: false }),
  )

  const read = (id: number) => happen({ what: 'tapped', id })

  /** The page is solved, and turns by itself. */
  const isGoingOn = () => state.isSolved && !state.play.isRevisit && mode() !== 'paused'

  /** Stops what is being read, and hides its effect face. */
  function clickItem1() {
    state.effectID = 0
    happen({ what: isGoingOn() ? 'ended' : 'silenced' })
  }

  function clickElement(element: Item0) {
    if (isPause(element)) return togglePause(state, element)
    const asks = isFilling(taskOn(state.runItem!, element))
    // An answer that opened again would hold a page that turns.
    if (isBeingAnswered(element) || (asks && isGoingOn())) return
    // A second click on the element being read stops it. On a reading page its effect face gets that click. An answer that is
    // still open or wrong is asked for again at once.
    const isOpen = asks && !reading.filled.has(element.ID)
    const isSecondClick = state.currentID === element.ID && state.haveread !== 0 && !isOpen
    if (!isSecondClick || isReadingPage(state.runItem?.Type)) read(element.ID)
    else if (!state.playing) clickItem1()
  }

  let begin = () => {}
  /** Shows a lesson at a page. It begins when its media are there, unless the child has begun before. */
  function openLesson(number: number) {
    state.play = atRest
    state.hasBegun = false
    turning.playFrom(number, new Promise((resolve) => (begin = resolve)))
  }

  /** Starts or resumes playing when the user asks for it. */
  async function start() {
    const { step } = state.play
    const isRead = (step.does === 'closes' || step.does === 'rests') && page.isPlaced && page.current() > 0
    const isAtEnd = step.does === 'over' || (isRead && state.currentPage === state.total)
    if (!isAtEnd || common.filmlist) return happen({ what: 'played' })
    common.stay = playStates.paused
    if (await host.confirmRestart()) turning.playAgain()
  }

  function stop() {
    happen({ what: 'paused' })
    // The lesson may have gone already.
    performance.stop()
    now = undefined
    common.stay = playStates.paused
    stars.cancelPending()
    matching.cancelPending()
    stopEffects()
  }

  const leads = computed(() => {
    if (!state.runItem) return undefined
    // A lesson that nobody has begun may say its title, or show a film.
    const isLast = state.currentPage === state.total
    return state.hasBegun || state.playing ? wayOn({ ...state.play, mode: mode() }, page, isLast) : '播放'
  })
  /** Does what the page offers, and goes on playing. */
  function goOn() {
    const way = leads.value
    if (way === '学完了') return host.back()
    common.stay = playStates.playing
    if (way === '完成') turning.endLesson(true)
    else if (way === '下一页') turning.forword1(true)
    else if (state.hasBegun) happen({ what: 'played' })
    else turning.playFrom(state.currentPage)
  }

  const stepping = createStepping(state, { read, ...turning })
  return {
    ...turning,
    ...stepping,
    ...createGridAnswers(state, { ...stars, happen, clickElement }),
    state,
    mode,
    leads,
    goOn,
    showPage,
    openLesson,
    mediaLoaded: () => begin(),
    start,
    stop,
    clickItem1,
    readQuestion: () => read(0),
    clickElement,
    clickLink,
    /** Lets the child write. The page waits until he has finished. */
    write: (open: () => Promise<void>) => happen({ what: 'interrupted', by: { does: 'writes', open } }),
    videoEvents: films.videoEvents,
    isVisibleByCue: films.isVisibleByCue,
    changeVideoid: films.changeVideoid,
    controls: createControls(state, { ...turning, ...stepping, read, clickLink, stop }),
  }
}
export type Reader = ReturnType<typeof useReader>

/** A lesson that has only been opened has not begun, even if a film on its first page shows already. */
const isBeginning = (happening: Happening) =>
  happening.what === 'played' ||
  happening.what === 'tapped' ||
  (happening.what === 'entered' && !happening.ready && !happening.silent) ||
  (happening.what === 'interrupted' && happening.by.does !== 'cue')

/** Switches a pause mark on or off. If reading has stopped at it, reading will resume with the element after it. */
function togglePause(state: ReaderState, element: Item0) {
  const isOn = element.Correct === answerKinds.pauseOn
  if (isOn && state.currentID === element.ID) {
    const next = state.elements.slice(state.elements.indexOf(element) + 1).find((other) => !isPause(other))
    if (next) state.currentID = next.ID
  }
  changeElement(element, { Correct: isOn ? answerKinds.pauseOff : answerKinds.pauseOn })
}
