import { isReadingPage } from '../../../records/item'
import { answerKinds, isPause, type Item0 } from '../../../records/item0'
import type { PaneName } from '../../core/common'
import { useTask } from '../../play/task'
import { type AnsweringHost, createAnswering } from './answering'
import { asksAnswer, isBeingAnswered } from './answers'
import { type AutoplayHost, createAutoplay } from './autoplay'
import { createControls } from './controls'
import { createCuePlayback } from './cuePlayback'
import { createGridAnswers } from './gridAnswers'
import { registerPane } from './linkedPanes'
import { useMatching } from './matching'
import { changeElement, isFilledIn } from './reading'
import { useStars } from './stars'
import { type ReaderState, readerState } from './state'
import { createStaticElements, type LinkHost } from './staticElements'
import { createStepping } from './stepping'

/** What the engine needs from the screen around it. */
export type ReaderHost = AnsweringHost & AutoplayHost & LinkHost

/**
 * Assembles the engine of one pane and returns what its components use. Each module declares what it needs, and is given
 * that here. Autoplay is built on the other modules, so their calls back to it are wrapped in arrow functions.
 */
export function useReader(pane: PaneName, host: ReaderHost) {
  const { state, showPage } = readerState(pane)
  /** All speech runs in this one task, so that starting a sound cancels the one before. */
  const narration = useTask()

  const { clickLink, trigger } = createStaticElements(state, narration, {
    host,
    goToPage: (page) => autoplay.handleCurrentChange(page),
  })
  const stars = useStars(state, trigger)
  const matching = useMatching(state, stars.setSMeffect)
  const answering = createAnswering(state, {
    host,
    matching,
    setSMeffect: stars.setSMeffect,
    noteMiss: stars.noteMiss,
    stopElement: () => autoplay.clickItem1(),
  })
  const video = createCuePlayback(state, narration)
  const autoplay = createAutoplay(state, narration, {
    host,
    answering,
    video,
    clickLink,
    showPage(page) {
      showPage(page)
      matching.cancelPending()
      stars.resetForPage()
    },
    forgetAnswer: matching.restore,
    cancelPending() {
      stars.cancelPending()
      matching.cancelPending()
    },
  })
  registerPane(state, autoplay.turnTo)

  /** The page is solved and turns by itself. An answer that opened again would hold it. */
  const isGoingOn = () => state.isSolved && !state.staysOpen && (state.playing || state.isInterrupted)

  function clickElement(element: Item0) {
    if (isPause(element)) return togglePause(state, element)
    if (isBeingAnswered(element) || (asksAnswer(element) && isGoingOn())) return
    // A second click on the element being read stops it. On a reading page its effect face gets that click. An answer that is
    // still open or wrong is asked for again at once.
    const isOpen = asksAnswer(element) && !isFilledIn(element)
    const isSecondClick = state.currentID === element.ID && state.haveread !== 0 && !isOpen
    if (!isSecondClick || isReadingPage(state.runItem?.Type)) autoplay.readFrom(element)
    else if (!state.playing) autoplay.clickItem1()
  }

  const stepping = createStepping(state, autoplay)
  const { openLesson, mediaLoaded, playFrom, start, resume, stop, turnTo, handleCurrentChange, forword1, back1 } = autoplay
  return {
    state,
    showPage,
    openLesson,
    mediaLoaded,
    playFrom,
    start,
    resume,
    stop,
    turnTo,
    handleCurrentChange,
    forword1,
    back1,
    clickItem1: autoplay.clickItem1,
    readQuestion: autoplay.readQuestion,
    clickElement,
    clickLink,
    videoEvents: video.videoEvents,
    isVisibleByCue: video.isVisibleByCue,
    changeVideoid: video.changeVideoid,
    ...createGridAnswers(state, narration, stars, autoplay),
    ...stepping,
    controls: createControls(state, narration, { ...autoplay, ...stepping, clickLink }),
  }
}
export type Reader = ReturnType<typeof useReader>

/** Switches a pause mark on or off. If reading has stopped at it, reading will resume with the element after it. */
function togglePause(state: ReaderState, element: Item0) {
  const isOn = element.Correct === answerKinds.pauseOn
  if (isOn && state.currentID === element.ID) {
    const next = state.elements.slice(state.elements.indexOf(element) + 1).find((other) => !isPause(other))
    if (next) state.currentID = next.ID
  }
  changeElement(element, { Correct: isOn ? answerKinds.pauseOff : answerKinds.pauseOn })
}
