import type { Item } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { playEffect } from '../../play/narration'
import { type Task, wait } from '../../play/task'
import { verdictSound } from './answering'
import type { Reader } from './types'

/** Answers in a grid: chosen, or put in order. */
export function choosing(reader: Reader, task: Task) {
  const { state } = reader

  /** The verdict's sound, a second later the answer's own; the last right answer completes the page. */
  function tell(element: Item0, right?: boolean) {
    state.currentID = element.ID
    state.staticID = 0
    task.begin(async (signal) => {
      const verdict = right === undefined ? '' : verdictSound(element, right)
      playEffect(verdict)
      if (verdict) await wait(1, signal)
      await reader.say(element, signal)
      if (right && !state.items0.length) reader.completePage()
    })
  }

  /** The page's own question is read again. */
  function readQuestion(page: Item) {
    state.currentID = 0
    task.begin((signal) => reader.say(page, signal))
  }

  /** A click on an answer; `asked` where it is a choice. */
  function clickItem(element: Item0, asked: boolean) {
    state.readedItem.add(element.ID)
    if (!asked) return tell(element)
    const right = element.Correct === 1
    if (right) reader.setSMeffect(element.ID)
    else reader.forfeit()
    tell(element, right)
  }

  /** A click on an element to be put in order: the next one in turn moves to the front. */
  function clickItem4(element: Item0) {
    const right = state.items0[0]?.ID === element.ID
    if (right) {
      state.found.push(element.ID)
      state.readedItem.add(element.ID)
      reader.setSMeffect(element.ID)
    } else reader.forfeit()
    tell(element, right)
  }

  return { clickItem, clickItem4, readQuestion }
}
