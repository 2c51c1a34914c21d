import { isPlacedPage, pageTypes } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { common } from '../../core/common'
import { hush, playEffect, speak } from '../../play/narration'
import { type Task, wait } from '../../play/task'
import { asksAnswer, isSettled, readable } from './answers'
import { turnLinked } from './linkedPanes'
import { linkOf } from './links'
import type { Reader } from './types'
import { reading } from './reading'

/** Reading page by page: one task at a time, so that stopping or turning withdraws everything that was pending. */
export function playing(reader: Reader, task: Task) {
  const { state } = reader

  const elementStay = (staytime: number) => (common.showstaytiemI0 ? common.staytiemI0 : staytime)
  const pageStay = () => (common.showstaytiemI ? common.staytiemI : state.runItem!.Staytime)
  const turnSound = () => playEffect(reading.lesson!.Aufilenamep)

  const say: Reader['say'] = (clip, signal, silent = false) =>
    speak({ file: clip.Aufilename, lead: clip.Pointspeed }, { signal, silent, progress: (part) => (state.haveread = part) })

  function stop() {
    common.stay = 1
    task.stop()
    reader.withdraw()
    reader.holdVideo()
    hush()
  }

  /** The first element that auto-play takes, or the first one after another. */
  const firstAfter = (element?: Item0) => {
    const place = state.elements.findIndex(({ ID }) => ID === element?.ID)
    return readable(state.elements.slice(place + 1), Boolean(common.breaker0))[0]
  }

  /** Reads one element: what is right or wrong about it, its effect face, its sound, and the keyboard where it asks. */
  async function read(element: Item0, signal: AbortSignal, silent: boolean) {
    const page = state.runItem!
    state.currentID = element.ID
    state.staticID = 0
    const verdict = reader.judgeRead(element)
    if (verdict === 'refused') return
    if (page.Type === pageTypes.reading) state.effectID = element.ID
    reader.showElement(element)
    if (page.Type === pageTypes.free && linkOf(element)) return reader.clickLink(element)
    if (verdict === 'read') return say(element, signal, silent)
    common.stay = 1
    await Promise.all([say(element, signal, silent), reader.answer(element, signal)])
    await wait(elementStay(element.Staytime), signal)
    state.effectID = 0
  }

  /** Reads an element, and while playing those after it, each as often as the settings say; then the page turns. */
  async function readOn(from: Item0 | undefined, signal: AbortSignal, asked = false) {
    for (let element = from; element; element = firstAfter(element)) {
      state.repeatI = common.repeatI + common.repeatIf
      for (;;) {
        // A choice or a pause mark waits for the child.
        if (!asked && element.Correct !== 2) {
          state.currentID = element.ID
          common.stay = 1
          return
        }
        // The last plays are silent, for the child to read along.
        await read(element, signal, !asked && state.repeatI < common.repeatIf)
        asked = false
        if (asksAnswer(element)) return
        await wait(elementStay(element.Staytime), signal)
        if (!state.playing) return
        if (state.repeatI <= 0) break
        state.repeatI--
      }
    }
    await finishPage(signal)
  }

  /** The page has been read: it stays a while, then the next one comes. */
  async function finishPage(signal: AbortSignal) {
    await wait(pageStay(), signal)
    if (state.playing) forword1()
  }

  /** The page's own sound, and while playing its elements. `begun`: here reading begins, nothing came before. */
  async function playPage(signal: AbortSignal, begun = false) {
    const page = state.runItem!
    await say(page, signal)
    if (!state.playing) return
    if (!isPlacedPage(page.Type)) {
      await wait(elementStay(page.Staytime), signal)
      return finishPage(signal)
    }
    await wait(begun && !page.Aufilename ? 0 : page.Staytime1, signal)
    const first = firstAfter()
    // A video that speaks by itself is watched to its end.
    if (!first && state.videoID && !state.videoOver) return
    await readOn(first, signal)
  }

  /** Nothing more is to be done here: while playing the page turns. */
  function leavePage() {
    if (state.playing) task.begin(finishPage)
  }

  /** The last right answer of a question page: its answer is heard, and while playing the page turns. */
  function completePage() {
    playEffect(state.runItem!.Aufilename0, common.volume, common.voicespeed)
    leavePage()
  }

  /** From where reading stopped; what the child has settled there is not asked again. */
  async function start() {
    const page = state.runItem
    state.staticID = 0
    reader.releaseVideo()
    if (!page || !isPlacedPage(page.Type)) return
    const current = state.runItem0
    if (!current) return task.begin((signal) => playPage(signal, true))
    const open = asksAnswer(current) && !isSettled(current)
    if (!open && !common.filmlist && state.currentPage === state.total && !firstAfter(current)) return startAgain()
    task.begin((signal) => (isSettled(current) ? readOn(firstAfter(current), signal) : readOn(current, signal, true)))
  }

  async function startAgain() {
    if (await reader.askAgain()) restart()
    else common.stay = 1
  }

  function restart(page = 1) {
    state.repeatL = common.repeatL
    repeat(page)
  }

  function repeat(page = 1) {
    state.repeatP = common.repeatP
    state.readedItem.clear()
    enter(page, true)
  }

  /** Shows a page, here and in the panes that are linked to this one. */
  function turnTo(page: number) {
    const before = state.currentPage
    task.stop()
    reader.showPage(page)
    reader.entered()
    reader.showTop()
    if (state.currentPage !== before) turnLinked(reader)
  }

  function enter(page: number, begun = false) {
    turnTo(page)
    task.begin((signal) => playPage(signal, begun))
  }

  const forgetRead = () => state.elements.forEach(({ ID }) => state.readedItem.delete(ID))

  /** To a page of one's choice. */
  function handleCurrentChange(page: number) {
    forgetRead()
    state.repeatP = common.repeatP
    enter(page)
  }

  /** On: the same page again where it is to be repeated, else the next; after the last the lesson ends. */
  function forword1(asked = false) {
    if (state.currentPage >= state.total) {
      if (state.playing) endLesson(asked)
      return
    }
    turnSound()
    if (state.repeatP > 0 && state.playing && !asked) {
      state.repeatP--
      forgetRead()
      return enter(state.currentPage)
    }
    state.repeatP = common.repeatP
    enter(state.currentPage + 1)
  }

  function back1() {
    if (state.currentPage <= 1) {
      if (state.playing && common.filmlist) reader.turnFilm(-1)
      return
    }
    turnSound()
    state.repeatP = common.repeatP
    enter(state.currentPage - 1)
  }

  function endLesson(asked: boolean) {
    state.effectID = 0
    if (!common.filmlist) reader.lessonDone()
    if (state.repeatL > 0 && !asked) {
      state.repeatL--
      repeat()
    } else if (common.filmlist) reader.turnFilm(1)
    else common.stay = 1
  }

  /** A click on an element, or a step to it: it is read, and while playing those after it. */
  const readFrom = (element: Item0) => task.begin((signal) => readOn(element, signal, true))

  /** The end of an element's reading before its time, by a click on it or on its effect face. */
  function clickItem1() {
    common.stay = 1
    task.stop()
    state.effectID = 0
  }

  return {
    start,
    restart,
    stop,
    readFrom,
    leavePage,
    completePage,
    turnTo,
    handleCurrentChange,
    forword1,
    back1,
    clickItem1,
    say,
  }
}
