import type { Item0 } from '../../records/item0'
import { isPlacedPage, pageTypes } from '../../records/item'
import { myAudio as audio } from '../core/audio'
import { common } from '../core/common'
import { playEffect, speak } from '../play/narration'
import { type Task, wait } from '../play/task'
import { readable } from './answers'
import { matching } from './matching'
import type { Reader } from './parts'
import { reading } from './reading'

/** Reading page by page: one task at a time, so that stopping or turning withdraws everything that was pending. */
export function playing(reader: Reader, task: Task) {
  const { state } = reader

  const elementStay = (staytime: number) => (common.showstaytiemI0 ? common.staytiemI0 : staytime)
  const pageStay = () => (common.showstaytiemI ? common.staytiemI : state.runItem!.Staytime)
  const turnSound = () => playEffect(reading.lesson!.Aufilenamep)

  const say = (clip: { Aufilename: string; Pointspeed: number }, signal: AbortSignal, silent = false) =>
    speak({ file: clip.Aufilename, lead: clip.Pointspeed }, { signal, silent, progress: (part) => (state.haveread = part) })

  /** The end of auto-play; what sounds now goes on. */
  function stopPlaying() {
    state.stay = 1
    common.stay = 1
  }

  function stop() {
    state.stay = 1
    task.stop()
    audio.pause()
    state.haveread = 0
    state.havereadst = 0
  }

  const list = () => readable({ ...state.runItem!, itemvs: state.elements }, Boolean(common.breaker0), reader.isCue)

  /** Reads one element: what is right or wrong about it, its faces, its sound, and the keyboard where it asks. */
  async function read(element: Item0, signal: AbortSignal, silent = false) {
    state.currentID = element.ID
    state.staticID = 0
    const verdict = reader.judgeRead(element)
    if (verdict === 'refused') return
    if (state.runItem!.Type === pageTypes.reading) state.effectID = element.ID
    reader.showElement(element)
    const spoken = say(element, signal, silent)
    if (verdict === 'ask') {
      stopPlaying()
      matching(reader).match(element, 'clicked')
      if (!asksByClick(element)) await reader.answer(element, signal)
    }
    await spoken
  }

  /** Elements that are answered by copying from one another need no keyboard. */
  const asksByClick = ({ Piclink, Txtlink }: Item0) =>
    state.runItem!.Type === pageTypes.free
      ? [Piclink, Txtlink].some((action) => action >= 1 && action <= 4)
      : Piclink === 3 || Txtlink === 3

  /** Reads an element, and while playing those after it, each as often as the settings say; then the page turns. */
  async function readOn(from: Item0, signal: AbortSignal, clicked = false) {
    let element: Item0 | undefined = from
    let asked = clicked
    while (element) {
      state.repeatI = common.repeatI + common.repeatIf
      for (;;) {
        // A choice or a pause mark waits for the child.
        if (!asked && element.Correct !== 2) {
          state.currentID = element.ID
          return stopPlaying()
        }
        // The last plays are silent, for the child to read along.
        await read(element, signal, !asked && state.repeatI < common.repeatIf)
        asked = false
        if (element.Content) return
        await wait(elementStay(element.Staytime), signal)
        if (state.stay) return
        if (state.repeatI <= 0) break
        state.repeatI--
      }
      const items = list()
      element = items[items.findIndex(({ ID }) => ID === state.currentID) + 1]
    }
    await finishPage(signal)
  }

  /** The page has been read: it stays a while, then the next one comes. */
  async function finishPage(signal: AbortSignal) {
    await wait(pageStay(), signal)
    if (!state.stay) forword1()
  }

  /** The page's own sound, and while playing its elements. `begun`: the child pressed play, nothing came before. */
  async function playPage(signal: AbortSignal, begun = false) {
    const page = state.runItem!
    await say(page, signal)
    if (state.stay) return
    if (!isPlacedPage(page.Type)) {
      await wait(elementStay(page.Staytime), signal)
      return finishPage(signal)
    }
    await wait(begun && !page.Aufilename ? 0 : page.Staytime1, signal)
    const first = list()[0]
    await (first ? readOn(first, signal) : finishPage(signal))
  }

  /** The last right answer of a question page: its answer is heard, and while playing the page turns. */
  function completePage() {
    playEffect(state.runItem!.Aufilename0, common.volume, common.voicespeed)
    if (!state.stay) task.begin(finishPage)
  }

  function start0() {
    if (state.stay || !isPlacedPage(state.runItem!.Type)) return
    state.repeatP = common.repeatP
    task.begin((signal) => playPage(signal, true))
  }

  async function start() {
    const page = state.runItem
    if (!page) return
    state.stay = 0
    state.staticID = 0
    if (!isPlacedPage(page.Type)) return
    const current = state.runItem0
    if (!current) return task.begin((signal) => playPage(signal, true))
    if (!common.filmlist && state.currentPage === state.total && current.ID === list().at(-1)?.ID) {
      if ((await reader.askAgain()) !== 'yes') return
      state.repeatL = common.repeatL
      return restart()
    }
    task.begin((signal) => readOn(current, signal, true))
  }

  function restart() {
    state.repeatP = common.repeatP
    state.readedItem.clear()
    reader.showPage(1)
    start0()
  }

  function enter(page: number) {
    task.stop()
    reader.showPage(page)
    reader.entered()
    task.begin(playPage)
  }

  /** To a page of one's choice. */
  function handleCurrentChange(page: number) {
    for (const { ID } of state.elements) state.readedItem.delete(ID)
    state.repeatP = common.repeatP
    enter(page)
  }

  /** On: the same page again where it is to be repeated, else the next; after the last the lesson ends. */
  function forword1(asked = false) {
    if (state.currentPage >= state.total) {
      if (!state.stay) endLesson(asked)
      return
    }
    turnSound()
    if (state.repeatP > 0 && !state.stay && !asked) {
      state.repeatP--
      for (const { ID } of state.elements) state.readedItem.delete(ID)
      return enter(state.currentPage)
    }
    state.repeatP = common.repeatP
    enter(state.currentPage + 1)
  }

  function back1() {
    if (state.currentPage <= 1) return reader.goPrevious()
    turnSound()
    state.repeatP = common.repeatP
    enter(state.currentPage - 1)
  }

  function endLesson(asked: boolean) {
    state.effectID = 0
    if (!common.filmlist) reader.lessonDone()
    if (state.repeatL > 0 && !asked) {
      state.repeatL--
      return restart()
    }
    if (common.filmlist) return reader.goNext()
    stopPlaying()
  }

  /** A click on an element, or a step to it: it is read, and while playing those after it. */
  const readFrom = (element: Item0) => task.begin((signal) => readOn(element, signal, true))

  /** A click on an effect face, or an answer given: the sound ends and the first face comes back. */
  function clickItem1() {
    audio.pause()
    state.haveread = 0
    state.effectID = 0
  }

  return {
    start,
    start0,
    stop,
    stopPlaying,
    readFrom,
    completePage,
    handleCurrentChange,
    forword1,
    back1,
    clickItem1,
    say,
    turnSound,
  }
}
