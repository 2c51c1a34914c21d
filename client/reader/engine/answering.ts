import { isFreePage, isReadingPage } from '../../../records/item'
import { answerKinds, type Item0 } from '../../../records/item0'
import { common } from '../../core/common'
import { type AnswerQuestion, answerKind, fillBlank, isRight, shortNumber } from '../../play/blank'
import { playAnswer, playEffect } from '../../play/narration'
import { asksAnswer, beingAnswered, choicesFor, getCorrectAno, matchesByClick } from './answers'
import type { Matching } from './matching'
import { pauseToAnswer, type ReaderState } from './state'
import { changeElement, reading, verdictSound } from './reading'

export interface AnsweringHost {
  /** Opens a keyboard and returns the answer: '' when it was cleared, undefined when the keyboard was closed or aborted. */
  askForAnswer(question: AnswerQuestion, signal: AbortSignal): Promise<string | undefined>
}

interface Dependencies {
  host: AnsweringHost
  matching: Pick<Matching, 'restore' | 'match'>
  setSMeffect(id: number): void
  noteMiss(id: number): void
  stopElement(): void
}

/** Judges the answers of placed elements and of blanks, plays the verdict, and applies what it changes on the page. */
export function createAnswering(state: ReaderState, { host, matching, setSMeffect, noteMiss, stopElement }: Dependencies) {
  /** Judges an element that is about to be read, and returns whether to read it, ask for its answer, or refuse it. */
  function judgeRead(element: Item0): 'read' | 'ask' | 'refused' {
    const inOrder = getCorrectAno(state.items0, state.runItem!, element)
    // A right answer that is out of order stays unmarked, since its turn is still to come.
    if (inOrder || element.Correct !== answerKinds.right) state.readedItem.add(element.ID)
    if (asksAnswer(element) && inOrder) return 'ask'
    if (!asksAnswer(element) && element.Correct > answerKinds.right) return 'read'
    const right = !asksAnswer(element) && element.Correct === answerKinds.right && inOrder
    pauseToAnswer(state)
    playEffect(verdictSound(element, right))
    if (right) setSMeffect(element.ID)
    return asksAnswer(element) ? 'refused' : 'read'
  }

  /** Opens the fitting keyboard and judges the input. Elements that match on a click need no keyboard. */
  async function answer(element: Item0, signal: AbortSignal) {
    const page = state.runItem!
    const loaded = page.itemvs!.find(({ ID }) => ID === element.ID)!
    const undoRestore = matching.restore(loaded)
    if (matchesByClick(page, loaded)) {
      if (!isReadingPage(page.Type)) matching.match(loaded, 'clicked')
      return
    }
    changeElement(loaded, { Correct: beingAnswered })
    const choices = choicesFor(page, loaded)
    const kind = choices.length ? 'choice' : answerKind(loaded.Content)
    const input = common.showAnswer ? loaded.Content.trim() : await host.askForAnswer({ kind, choices }, signal)
    if (!input) {
      if (input === undefined) undoRestore()
      else clearAnswer(loaded)
      if (!signal.aborted) stopElement()
      return
    }
    const right = isRight(kind, input, loaded.Content)
    changeElement(loaded, {
      Title: fillBlank(loaded.Title, kind === 'number' ? shortNumber(input) : input),
      Correct: right ? answerKinds.right : answerKinds.wrong,
    })
    playEffect(verdictSound(loaded, right))
    if (right) acceptRightAnswer(loaded)
    else noteMiss(loaded.ID)
  }

  function clearAnswer({ ID }: Item0) {
    reading.changed.delete(ID)
    state.readedItem.delete(ID)
  }

  function acceptRightAnswer(element: Item0) {
    playAnswer(element.Aufilename0)
    setSMeffect(element.ID)
    if (isFreePage(state.runItem!.Type)) matching.match(element, 'answered')
  }

  return { judgeRead, answer }
}
export type Answering = ReturnType<typeof createAnswering>
