import type { Item } from '../../../records/item'
import { playStates } from '../../../records/playback'
import { common } from '../../core/common'
import { playEffect } from '../../play/narration'
import { isFilling, isPicking, taskOn } from '../../play/pageKinds'
import { turnLinkedPanes } from './linkedPanes'
import type { Happening, Mode } from './play'
import { reading } from './reading'
import type { ReaderState } from './state'

export interface TurningHost {
  /** Is called at the end of a lesson that is not played in a film. */
  lessonDone(): void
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
  /** Takes back what was answered on an element. */
  forgetAnswer(element: { ID: number }): void
}

/** Who taps 下一页 so soon after a page has turned by itself still meant the page before. */
const meantBeforeMs = 1000

/** Goes from page to page, with the repeats of pages and lesson, and from lesson to lesson in a film. */
export function createTurning(state: ReaderState, { host, happen, mode, showPage, forgetAnswer }: Dependencies) {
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

  /** Makes pages ask again what was read and answered on them. */
  function forget(pages: readonly Item[]) {
    for (const page of pages)
      for (const element of page.itemvs ?? []) {
        reading.readedItem.delete(element.ID)
        if (isFilling(taskOn(page, element))) forgetAnswer(element)
      }
  }

  /** Plays the lesson from a page on, with all its repeats. */
  function playFrom(page: number, ready?: Promise<void>) {
    state.repeatL = common.repeatL
    state.repeatP = common.repeatP
    enterPage(page, { isStart: true, ready })
  }

  /** Starts the lesson again, and asks everything anew. */
  function playAgain() {
    common.stay = playStates.playing
    forget(reading.lesson!.itemvs!)
    playFrom(1)
  }

  /** Goes to a page that the user or a link chose. */
  function handleCurrentChange(page: number) {
    // What he has heard is new again. What he has answered stays, since it belongs to his record.
    for (const element of state.elements) {
      const task = taskOn(state.runItem!, element)
      if (!isPicking(task) && !isFilling(task)) reading.readedItem.delete(element.ID)
    }
    state.repeatP = common.repeatP
    enterPage(page)
  }

  /** when a page was last turned by itself */
  let lastOwnTurn = 0
  function turnBySelf() {
    lastOwnTurn = Date.now()
    forword1()
  }

  /** Goes to the next page, or repeats this one unless the user asked to go on. After the last page the lesson ends. */
  function forword1(byUser = false) {
    if (byUser && Date.now() - lastOwnTurn < meantBeforeMs) return
    if (state.currentPage >= state.total) {
      if (mode() !== 'paused') endLesson(byUser)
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
      if (mode() !== 'paused' && common.filmlist) host.turnFilm(-1)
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
      enterPage(1, { isStart: true })
    } else if (common.filmlist) host.turnFilm(1, !byUser)
    // The child may have ended it in the middle of a sentence.
    else happen({ what: 'finished' })
  }

  return { turnTo, playFrom, playAgain, handleCurrentChange, turnBySelf, forword1, back1, endLesson }
}
export type Turning = ReturnType<typeof createTurning>
