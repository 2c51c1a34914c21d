import { computed, watch } from 'vue'
import { isReadingPage } from '../../../records/item'
import { answerKinds, isPause, type Item0 } from '../../../records/item0'
import { playStates } from '../../../records/playback'
import { common, type PaneName } from '../../core/common'
import { logFault } from '../../core/logFault'
import { soundsOver, stopEffects } from '../../play/narration'
import { isFilling, taskOn } from '../../play/pageKinds'
import { useTask, wait } from '../../play/task'
import { type AnsweringHost, createAnswering } from './answering'
import { isFound } from './answers'
import { createControls } from './controls'
import { createFilms } from './films'
import { registerPane } from './linkedPanes'
import { openAreas, pageFacts } from './pageFacts'
import { createPerformer, type PerformingHost } from './perform'
import { atRest, type Happening, type Mode, next, type Play, running, wayOn } from './play'
import { reading } from './reading'
import { useStars } from './stars'
import { isBeingAnswered, type ReaderState, readerState, stillToFind } from './state'
import { createStaticElements, type LinkHost } from './staticElements'
import { createStepping } from './stepping'
import { createTurning, type TurningHost } from './turning'

/** What the engine needs from the screen around it. */
export interface ReaderHost extends AnsweringHost, PerformingHost, TurningHost, LinkHost {
  /** Asks whether to start again a lesson that was read to its end. */
  confirmRestart(): Promise<boolean>
  /** Leaves the lesson. */
  back(): void
  scrollToElement(element: Item0): void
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
    state.currentID = currentOf(play) ?? state.currentID
    if (happening.what === 'silenced') state.effectID = 0
    films.follow(play, before, happening)
    if (running(play) !== now) {
      end()
      now = running(play)
      // Whoever pauses may want to speak about the line that was just read.
      if (happening.what !== 'paused') focused = 0
      if (now) performance.begin(performNow)
    }
    if (!state.play.aside) scrollToFocus()
  }

  function end() {
    performance.stop()
    now = undefined
    state.askedID = 0
  }

  async function performNow(signal: AbortSignal) {
    if (now === state.play.step) state.staticID = 0
    // A fault of the code ends what it was doing, and not the lesson.
    await perform(now!, signal).catch((error: unknown) => signal.aborted || logFault(error))
    if (signal.aborted) return
    // Whatever it has set sounding is heard to its end before anything else begins.
    await soundsOver(signal)
    now = undefined
    happen({ what: 'ended' })
  }

  const films = createFilms(state, happen)
  const { clickLink, trigger } = createStaticElements(state, {
    host,
    happen,
    goToPage: (number) => turning.handleCurrentChange(number),
  })
  const stars = useStars(state, trigger, reveal)
  const answering = createAnswering(state, { host, happen, ...stars })
  const turning = createTurning(state, {
    host,
    happen,
    mode,
    showPage(number) {
      showPage(number)
      stars.resetForPage()
    },
  })
  const perform = createPerformer(state, {
    host,
    answering,
    happen,
    followLink: (element, byTap) => clickLink(element, false, byTap),
    turn: turning.turnBySelf,
    triggersOver: stars.triggersOver,
  })
  registerPane(state, turning.turnTo)

  // What was asked may be answered in another pane, and the whiteboard may hand over the writing late.
  watch(
    () => state.play.step.does === 'asks' && !page.asks(),
    (isDone) => isDone && happen({ what: 'solved', praised: false }),
  )

  /** ID of the element that was scrolled to. The child may scroll on. */
  let focused = 0
  /** Scrolls to what is read, asked or waited for. */
  function scrollToFocus() {
    const { step } = state.play
    if (step.does !== 'element' && step.does !== 'asks') return
    const isCurrent = step.does === 'element' && (now || !page.isAnswered(step.id))
    const open = page.hasQuestion() ? stillToFind(state)[0] : openAreas(state)[0]
    const focus = isCurrent ? state.runItem0 : mode() === 'paused' ? undefined : open
    if (!focus || focus.ID === focused) return
    focused = focus.ID
    host.scrollToElement(focus)
  }

  /** Something is read, or waits for the child. An element that was read stays for a moment, which is free. */
  function needsView() {
    const { step } = state.play
    if (step.does !== 'element') return step.does === 'asks'
    if (!now) return !page.isAnswered(step.id)
    const isReadAgain = state.playing && state.repeatI > 0
    return state.haveread !== 0 || isReadAgain || isBeingAnswered(state.runItem0)
  }
  /** Scrolls to what was earned as soon as nothing else needs to be in view. */
  async function reveal(reward: Item0, signal: AbortSignal) {
    while (needsView()) await wait(0.1, signal)
    focused = reward.ID
    host.scrollToElement(reward)
  }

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
    const isOpen = asks && !isFound(state.given, element.ID)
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
    end()
    common.stay = playStates.paused
    stars.cancelPending()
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
    else if (way === '下一页') turning.turnOn(true)
    else if (state.hasBegun) happen({ what: 'played' })
    else turning.playFrom(state.currentPage)
  }

  const stepping = createStepping(state, { read, ...turning })
  return {
    ...turning,
    ...stepping,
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
    /** Is called for a tap on an answer in the page's grid. */
    tapAnswer: (answer: Item0) => (isFilling(taskOn(state.runItem!, answer)) ? clickElement(answer) : answering.pick(answer)),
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

/** Returns the element that is read, asked or waited for, 0 for the page itself. Otherwise the one before stays the current one. */
function currentOf({ step, aside }: Play) {
  if (aside) return aside.does === 'answer' ? aside.id : undefined
  if (step.does === 'element') return step.id
  return step.does === 'title' && step.begun ? 0 : undefined
}

/** A lesson that has only been opened has not begun, even if a film on its first page shows already. */
const isBeginning = (happening: Happening) =>
  happening.what === 'played' ||
  happening.what === 'tapped' ||
  (happening.what === 'entered' && !happening.ready && !happening.silent) ||
  (happening.what === 'interrupted' && happening.by.does !== 'cue')

/** Switches a pause mark on or off. If reading has stopped at it, reading will resume with the element after it. */
function togglePause(state: ReaderState, { ID, Correct }: Item0) {
  const isOn = Correct === answerKinds.pauseOn
  if (isOn && state.play.stoppedAt === ID) {
    const next = state.elements
      .slice(state.elements.findIndex((element) => element.ID === ID) + 1)
      .find((other) => !isPause(other))
    if (next) state.play = { ...state.play, stoppedAt: next.ID }
    // While the mark's own sound is heard, nothing else lights up.
    if (next && state.currentID === ID && !running(state.play)) {
      state.play = { ...state.play, step: { does: 'element', id: next.ID } }
      state.currentID = next.ID
    }
  }
  reading.pauses.set(ID, isOn ? answerKinds.pauseOff : answerKinds.pauseOn)
}
