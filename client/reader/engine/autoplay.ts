import { watch } from 'vue'
import { isFreePage, isPlacedPage, isReadingPage, type Item } from '../../../records/item'
import { answerKinds, isPause, type Item0 } from '../../../records/item0'
import { playStates } from '../../../records/playback'
import { common } from '../../core/common'
import { effectsOver, playEffect, speak, stopEffects } from '../../play/narration'
import { type Task, wait } from '../../play/task'
import { asksAnswer, isSettled, readable } from './answers'
import { turnCompletedPages } from './completion'
import { turnLinkedPanes } from './linkedPanes'
import { linkOf } from './links'
import type { Answering } from './answering'
import { isFilledIn, reading } from './reading'
import { pauseToAnswer, type ReaderState } from './state'

export interface AutoplayHost {
  /** Asks whether to start again a lesson that was read to its end. */
  confirmRestart(): Promise<boolean>
  /** Is called at the end of a lesson that is not played in a film. */
  lessonDone(): void
  /** Opens the film's next or previous lesson. */
  turnFilm(step: 1 | -1): void
  /** Resolves when the page's videos have been shown to their end. */
  videosShown(signal: AbortSignal): Promise<void>
  scrollToElement(element: Item0): void
  scrollToTop(): void
}

interface Dependencies {
  host: AutoplayHost
  answering: Answering
  video: { holdVideo(): void; releaseVideo(): void }
  clickLink(element: Item0, automatic: boolean, byTap: boolean): void
  showPage(page: number): void
  /** Takes back what was answered on an element. */
  forgetAnswer(element: Item0): void
  /** Cancels the delayed sounds and links of stars, medals and matches. */
  cancelPending(): void
}

/** Who taps 下一页 so soon after a page has turned by itself still meant the page before. */
const meantBeforeMs = 1000

/** Reads the lesson aloud and turns its pages. It all runs in one task, so stopping or turning cancels whatever is pending. */
export function createAutoplay(state: ReaderState, narration: Task, dependencies: Dependencies) {
  const { host, answering, video, clickLink, showPage, forgetAnswer, cancelPending } = dependencies

  const elementStay = (staytime: number) => (common.showstaytiemI0 ? common.staytiemI0 : staytime)
  const playTurnSound = () => playEffect(reading.lesson!.Aufilenamep)

  const say = (clip: Pick<Item0, 'Aufilename' | 'Pointspeed'>, signal: AbortSignal, silent = false) =>
    speak(
      { file: clip.Aufilename, lead: clip.Pointspeed },
      { signal, volume: silent ? 0 : undefined, progress: (fraction) => (state.haveread = fraction) },
    )

  function stop() {
    common.stay = playStates.paused
    narration.stop()
    state.owesAnswerSound = state.isInterrupted = false
    cancelPending()
    video.holdVideo()
    stopEffects()
  }

  /** What is filled in is not asked again, and nothing is when the page is solved. */
  const isAnswered = (element: Item0) => isFilledIn(element) || (state.isSolved && (asksAnswer(element) || isSettled(element)))
  /** Returns the first element that autoplay reads, or the first one after `element`. */
  const firstAfter = (element?: Item0) => {
    const index = state.elements.findIndex(({ ID }) => ID === element?.ID)
    return readable(state.elements.slice(index + 1), Boolean(common.breaker0)).find((each) => !isAnswered(each))
  }

  /** Reads one element: judges it, shows its effect face, plays its sound, and opens the keyboard if it asks for an answer. */
  async function read(element: Item0, signal: AbortSignal, byUser: boolean, silent: boolean) {
    const page = state.runItem!
    state.currentID = element.ID
    state.staticID = 0
    const verdict = answering.judgeRead(element)
    if (verdict === 'refused') return
    if (isReadingPage(page.Type)) state.effectID = element.ID
    host.scrollToElement(element)
    if (isFreePage(page.Type) && linkOf(element)) return clickLink(element, false, byUser)
    if (verdict === 'read') return say(element, signal, silent)
    pauseToAnswer(state)
    await Promise.all([say(element, signal, silent), answering.answer(element, signal)])
    if (!isReadingPage(page.Type)) return
    await wait(elementStay(element.Staytime), signal)
    state.effectID = 0
  }

  /** Reads an element, and while playing those after it, each as often as the settings say. The last one completes the page. */
  async function readOn(from: Item0 | undefined, signal: AbortSignal, byUser = false) {
    for (let element = from; element; element = firstAfter(element)) {
      state.repeatI = common.repeatI + common.repeatIf
      for (;;) {
        // A choice or a pause mark waits for the child.
        if (!byUser && element.Correct !== answerKinds.readAloud) {
          state.currentID = element.ID
          if (isPause(element)) common.stay = playStates.paused
          else pauseToAnswer(state)
          return
        }
        // The last plays are silent, for the child to read along.
        await read(element, signal, byUser, !byUser && state.repeatI < common.repeatIf)
        byUser = false
        if (asksAnswer(element)) return
        await wait(elementStay(element.Staytime), signal)
        if (!state.playing) return
        if (state.repeatI <= 0) break
        state.repeatI--
      }
    }
    state.isComplete = true
  }

  /** Plays the page's own sound, and while playing its elements. `isStart` skips the pause before them on a silent page. */
  async function playPage(signal: AbortSignal, isStart = false) {
    const page = state.runItem!
    await say(page, signal)
    if (!state.playing) return
    if (!isPlacedPage(page.Type)) return wait(elementStay(page.Staytime), signal)
    await wait(isStart && !page.Aufilename ? 0 : page.Staytime1, signal)
    const first = firstAfter()
    // Where nothing is read, a video is watched to its end. The end of one with cues completes the page.
    if (!first && state.videoID && !state.videoOver) return
    if (!first) await host.videosShown(signal)
    await readOn(first, signal)
  }

  /** Reads the page's question again. */
  function readQuestion() {
    state.currentID = 0
    narration.begin(playPage)
  }

  /** Starts or resumes playing when the user asks for it. */
  async function start() {
    const { runItem: page, runItem0: current } = state
    state.staysOpen = false
    const isAtEnd = state.currentPage === state.total && state.isComplete && !firstAfter(current)
    if (page && isPlacedPage(page.Type) && current && isAtEnd && !common.filmlist) return offerRestart()
    resume()
  }

  /** Goes on where reading stopped; an element that the child has settled is not asked again. */
  function resume() {
    const { runItem: page, runItem0: current } = state
    common.stay = playStates.playing
    state.isInterrupted = state.isOver = false
    state.staticID = 0
    video.releaseVideo()
    // A question page only waits for its answers.
    if (!page || !isPlacedPage(page.Type)) return
    narration.begin(async (signal) => {
      if (!current) return playPage(signal, true)
      await effectsOver(signal)
      await (isSettled(current) || isAnswered(current) ? readOn(firstAfter(current), signal) : readOn(current, signal, true))
    })
  }
  watch(
    () => state.isInterrupted && !state.items0.length && !narration.isRunning.value,
    (isOver) => isOver && resume(),
  )

  async function offerRestart() {
    common.stay = playStates.paused
    if (!(await host.confirmRestart())) return
    common.stay = playStates.playing
    forget(reading.lesson!.itemvs!)
    playFrom(1)
  }

  /** Makes pages ask again what was read and answered on them. */
  function forget(pages: readonly Item[]) {
    for (const element of pages.flatMap(({ itemvs = [] }) => itemvs)) {
      state.readedItem.delete(element.ID)
      if (asksAnswer(element)) forgetAnswer(element)
    }
  }

  /** Plays the lesson from a page on, with all its repeats. */
  function playFrom(page: number, ready?: Promise<void>) {
    state.repeatL = common.repeatL
    state.repeatP = common.repeatP
    enterPage(page, true, ready)
    state.staysOpen = false
  }

  let begin = () => {}
  /** Shows a lesson at a page. It begins when its media are there, unless the child has begun before. */
  function openLesson(page: number) {
    state.readedItem.clear()
    playFrom(page, new Promise((resolve) => (begin = resolve)))
  }
  const mediaLoaded = () => begin()

  /** Shows a page without reading it, and turns the linked panes with it. */
  function turnTo(page: number) {
    const before = state.currentPage
    narration.stop()
    showPage(page)
    host.scrollToTop()
    if (state.currentPage !== before) turnLinkedPanes(state)
  }

  function enterPage(page: number, isStart = false, ready?: Promise<void>) {
    if (state.isInterrupted) common.stay = playStates.playing
    turnTo(page)
    narration.begin(async (signal) => {
      if (ready) await ready
      await playPage(signal, isStart)
    })
  }

  /** Goes to a page that the user or a link chose. */
  function handleCurrentChange(page: number) {
    for (const { ID } of state.elements) state.readedItem.delete(ID)
    state.repeatP = common.repeatP
    enterPage(page)
  }

  /** when a page was last turned by itself */
  let lastOwnTurn = 0

  /** Goes to the next page, or repeats this one unless the user asked to go on. After the last page the lesson ends. */
  function forword1(byUser = false) {
    const now = Date.now()
    if (byUser && now - lastOwnTurn < meantBeforeMs) return
    if (!byUser) lastOwnTurn = now
    if (state.currentPage >= state.total) {
      if (state.playing) endLesson(byUser)
      return
    }
    playTurnSound()
    if (state.repeatP > 0 && state.playing && !byUser) {
      state.repeatP--
      forget([state.runItem!])
      return enterPage(state.currentPage)
    }
    state.repeatP = common.repeatP
    enterPage(state.currentPage + 1)
  }

  /** Goes to the previous page. */
  function back1() {
    if (state.currentPage <= 1) {
      if (state.playing && common.filmlist) host.turnFilm(-1)
      return
    }
    playTurnSound()
    state.repeatP = common.repeatP
    enterPage(state.currentPage - 1)
  }

  function endLesson(byUser: boolean) {
    state.effectID = 0
    if (!common.filmlist) host.lessonDone()
    if (state.repeatL > 0 && !byUser) {
      state.repeatL--
      state.repeatP = common.repeatP
      forget(reading.lesson!.itemvs!)
      enterPage(1, true)
    } else if (common.filmlist) host.turnFilm(1)
    else {
      // The child may have ended it in the middle of a sentence.
      narration.stop()
      common.stay = playStates.paused
      state.isOver = true
    }
  }

  /** Reads an element that was clicked or stepped to, and while playing those after it. */
  const readFrom = (element: Item0) => narration.begin((signal) => readOn(element, signal, true))

  /** Stops reading the current element and hides its effect face. */
  function clickItem1() {
    pauseToAnswer(state)
    narration.stop()
    state.effectID = 0
  }

  turnCompletedPages(state, narration, () => {
    forword1()
    state.staysOpen = false
  })

  return {
    openLesson,
    mediaLoaded,
    playFrom,
    start,
    resume,
    stop,
    readFrom,
    readQuestion,
    turnTo,
    handleCurrentChange,
    forword1,
    back1,
    clickItem1,
    say,
  }
}
export type Autoplay = ReturnType<typeof createAutoplay>
