import { playStates } from '../../../records/playback'
import { common } from '../../core/common'
import { playEffect } from '../../play/narration'
import { withPageAnew } from './answers'
import { turnLinkedPanes } from './linkedPanes'
import type { Happening, Mode } from './play'
import { reading, setAnswers } from './reading'
import { beginRound } from './results'
import type { ReaderState } from './state'

export interface TurningHost {
  /** A round of the lesson is over. A film's last one isn't told, since it turns. `isRepeated`: the next one begins by itself. */
  lessonDone(isRepeated: boolean): void
  /** Opens the film's next or previous lesson. `byItself`: nobody has asked for it. */
  turnFilm(step: 1 | -1, byItself?: boolean): void
  /** Scrolls to the page's top, and shows its films from their beginning. */
  pageEntered(): void
}

interface Dependencies {
  host: TurningHost
  happen(happening: Happening): void
  /** Returns whether the page plays, waits for the child, or was paused. */
  mode(): Mode
  showPage(page: number): void
}

/** Who taps 下一页 so soon after a page has turned by itself still meant the page before. */
const meantBeforeMs = 1000

/** Goes from page to page, with the repeats of pages and lesson, and from lesson to lesson in a film. */
export function createTurning(state: ReaderState, { host, happen, mode, showPage }: Dependencies) {
  const playTurnSound = () => playEffect(reading.lesson!.Aufilenamep)

  /** Shows a page, and turns the linked panes with it. */
  function enterPage(page: number, how: Omit<Extract<Happening, { what: 'entered' }>, 'what'> = {}) {
    const before = state.currentPage
    showPage(page)
    happen({ what: 'entered', ...how })
    host.pageEntered()
    if (state.currentPage !== before) turnLinkedPanes(state)
  }
  const turnTo = (page: number) => enterPage(page, { silent: true })

  /** Plays the lesson from a page on, with all its repeats. */
  function playFrom(page: number, ready?: Promise<void>) {
    state.repeatL = common.repeatL
    state.repeatP = common.repeatP
    enterPage(page, { isStart: true, ready })
  }

  /** Starts the lesson again, and asks everything anew. */
  function playAgain() {
    common.stay = playStates.playing
    beginRound()
    playFrom(1)
  }

  /** Goes to a page that the user or a link chose. */
  function handleCurrentChange(page: number) {
    // What he has heard is new again. What he has answered stays, since it belongs to his record.
    setAnswers(reading.answers.filter((answer) => answer.verdict || answer.page !== state.runItem!.ID))
    state.repeatP = common.repeatP
    enterPage(page)
  }

  /** when a page was last turned by itself */
  let lastOwnTurn = -Infinity
  function turnBySelf() {
    lastOwnTurn = performance.now()
    turnOn(false)
  }

  function forword1(byUser = false) {
    if (!byUser || performance.now() - lastOwnTurn >= meantBeforeMs) turnOn(byUser)
  }

  /** Goes to the next page, or repeats this one unless the user asked to go on. After the last page the lesson ends. */
  function turnOn(byUser: boolean) {
    if (state.currentPage >= state.total) {
      if (mode() !== 'paused') endLesson(byUser)
      return
    }
    playTurnSound()
    if (state.repeatP > 0 && state.playing && !byUser) {
      state.repeatP--
      setAnswers(withPageAnew(state.runItem!, reading.answers))
      return enterPage(state.currentPage)
    }
    state.repeatP = common.repeatP
    enterPage(state.currentPage + 1)
  }

  /** Goes to the previous page. */
  function back1() {
    if (state.currentPage <= 1) {
      if (mode() !== 'paused' && common.filmlist) host.turnFilm(-1)
      return
    }
    playTurnSound()
    state.repeatP = common.repeatP
    enterPage(state.currentPage - 1)
  }

  function endLesson(byUser: boolean) {
    state.effectID = 0
    const isRepeated = state.repeatL > 0 && !byUser
    if (isRepeated || !common.filmlist) host.lessonDone(isRepeated)
    if (isRepeated) {
      state.repeatL--
      state.repeatP = common.repeatP
      beginRound()
      enterPage(1, { isStart: true })
    } else if (common.filmlist) host.turnFilm(1, !byUser)
    // The child may have ended it in the middle of a sentence.
    else happen({ what: 'finished' })
  }

  return { turnTo, playFrom, playAgain, handleCurrentChange, turnBySelf, turnOn, forword1, back1, endLesson }
}
export type Turning = ReturnType<typeof createTurning>
