import { answerKinds, type Item0 } from '../../../records/item0'
import { playEffect } from '../../play/narration'
import { isNext } from '../../play/ordering'
import { type Task, wait } from '../../play/task'
import type { Autoplay } from './autoplay'
import { verdictSound } from './reading'
import type { Stars } from './stars'
import type { ReaderState } from './state'

/** A solved page turns when nobody speaks. A child who never stops tapping can hold it for this many milliseconds. */
const longestHold = 15_000

/** Handles clicks on the answers of a page that shows them in a grid. */
export function createGridAnswers(
  state: ReaderState,
  narration: Task,
  { setSMeffect, forfeitStar }: Pick<Stars, 'setSMeffect' | 'forfeitStar'>,
  { say }: Pick<Autoplay, 'say'>,
) {
  /** Plays the verdict's sound and a second later the answer's own. */
  function readAnswer(element: Item0, right?: boolean) {
    if (state.playing && Date.now() - state.solvedAt > longestHold) return
    state.currentID = element.ID
    state.staticID = 0
    narration.begin(async (signal) => {
      const verdict = right === undefined ? '' : verdictSound(element, right)
      playEffect(verdict)
      if (verdict) await wait(1, signal)
      await say(element, signal)
    })
  }

  /** Reads a clicked answer, and judges it if it is a choice. */
  function clickItem(element: Item0, isChoice: boolean) {
    state.readedItem.add(element.ID)
    if (!isChoice) return readAnswer(element)
    const right = element.Correct === answerKinds.right
    if (right) setSMeffect(element.ID)
    else forfeitStar()
    readAnswer(element, right)
  }

  /** Judges a click on an ordering page; the answer whose turn it is moves to the front. */
  function clickItem4(element: Item0) {
    const right = isNext(state.items0, element)
    if (right) {
      state.found.push(element.ID)
      state.readedItem.add(element.ID)
      setSMeffect(element.ID)
    } else forfeitStar()
    readAnswer(element, right)
  }

  return { clickItem, clickItem4 }
}
