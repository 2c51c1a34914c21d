import { answerKinds, type Item0 } from '../../../records/item0'
import { isNext } from '../../play/ordering'
import { type Task, taskOn } from '../../play/pageKinds'
import type { Happening } from './play'
import { reading } from './reading'
import type { Stars } from './stars'
import type { ReaderState } from './state'

interface Dependencies extends Pick<Stars, 'setSMeffect' | 'forfeitStar'> {
  happen(happening: Happening): void
  clickElement(element: Item0): void
}

/** Handles clicks on the answers of a page that shows them in a grid. */
export function createGridAnswers(state: ReaderState, { happen, setSMeffect, forfeitStar, clickElement }: Dependencies) {
  /** Reads an answer after its verdict, which is missing where it is not judged. */
  const readAnswer = ({ ID }: Item0, right?: boolean) => happen({ what: 'interrupted', by: { does: 'answer', id: ID, right } })

  /** Reads a clicked answer, and judges it if it is a choice. */
  function clickItem(element: Item0, isChoice: boolean) {
    const right = isChoice ? element.Correct === answerKinds.right : undefined
    reading.readedItem.add(element.ID)
    readAnswer(element, right)
    if (right) setSMeffect(element.ID)
    else if (isChoice) forfeitStar()
  }

  /** Judges a click on an ordering page; the answer whose turn it is moves to the front. */
  function clickItem4(element: Item0) {
    const right = isNext(state.items0, element)
    readAnswer(element, right)
    if (!right) return forfeitStar()
    reading.readedItem.add(element.ID)
    setSMeffect(element.ID)
  }

  const readAloud = (answer: Item0) => clickItem(answer, false)
  const taps: Record<Task, (answer: Item0) => void> = {
    hear: readAloud,
    follow: readAloud,
    pause: readAloud,
    choose: (answer) => clickItem(answer, true),
    order: (answer) => (reading.readedItem.has(answer.ID) ? readAloud(answer) : clickItem4(answer)),
    fill: clickElement,
    match: clickElement,
  }
  return { tapAnswer: (answer: Item0) => taps[taskOn(state.runItem!, answer)](answer) }
}
