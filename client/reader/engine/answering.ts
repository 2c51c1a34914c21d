import { isFreePage } from '../../../records/item'
import { answerKinds, type Item0 } from '../../../records/item0'
import { common } from '../../core/common'
import { type AnswerQuestion, answerKind, fillBlank, isRight, shortNumber } from '../../play/blank'
import { playAnswer, playEffect } from '../../play/narration'
import { isFilling, taskOn } from '../../play/pageKinds'
import { choicesFor, getCorrectAno } from './answers'
import type { Matching } from './matching'
import type { Happening } from './play'
import type { ReaderState } from './state'
import { changeElement, reading, verdictSound } from './reading'

export interface AnsweringHost {
  /** Opens a keyboard and returns the answer: '' when it was cleared, undefined when the keyboard was closed or aborted. */
  askForAnswer(question: AnswerQuestion, signal: AbortSignal): Promise<string | undefined>
}

interface Dependencies {
  host: AnsweringHost
  happen(happening: Happening): void
  matching: Pick<Matching, 'restore' | 'match'>
  setSMeffect(id: number): void
  noteMiss(id: number): void
}

/** Judges the answers of placed elements and of blanks, plays the verdict, and applies what it changes on the page. */
export function createAnswering(state: ReaderState, { host, happen, matching, setSMeffect, noteMiss }: Dependencies) {
  /** Judges an element that is about to be read, and returns whether to read it, ask for its answer, or refuse it. */
  function judgeRead(element: Item0, byTap: boolean): 'read' | 'ask' | 'refused' {
    const task = taskOn(state.runItem!, element)
    // Only the child chooses and matches, and never autoplay.
    if (!byTap && (task === 'choose' || task === 'match')) return 'read'
    const inOrder = getCorrectAno(state.items0, state.runItem!, element)
    // A right answer that is out of order stays unmarked, since its turn is still to come.
    if (inOrder || element.Correct !== answerKinds.right) reading.readedItem.add(element.ID)
    if (isFilling(task) && inOrder) return 'ask'
    if (!isFilling(task) && task !== 'choose') return 'read'
    const right = task === 'choose' && element.Correct === answerKinds.right && inOrder
    playEffect(verdictSound(element, right))
    if (right) setSMeffect(element.ID)
    happen({ what: 'asked' })
    return isFilling(task) ? 'refused' : 'read'
  }

  /** Opens the fitting keyboard on the loaded element, and returns what was typed there. */
  async function ask(loaded: Item0, question: AnswerQuestion, signal: AbortSignal) {
    const undoRestore = matching.restore(loaded)
    // When another question takes its place, that one begins in the same moment.
    function close() {
      undoRestore()
      state.askedID = 0
    }
    signal.addEventListener('abort', close)
    state.askedID = loaded.ID
    const input = await host.askForAnswer(question, signal)
    if (signal.aborted) return undefined
    signal.removeEventListener('abort', close)
    if (input === undefined) close()
    state.askedID = 0
    return input
  }

  /** Matches the element, or asks for its filling and judges it. */
  async function answer(element: Item0, signal: AbortSignal) {
    const page = state.runItem!
    const loaded = page.itemvs!.find(({ ID }) => ID === element.ID)!
    if (taskOn(page, loaded) === 'match') return matching.match(loaded, 'clicked')
    const choices = choicesFor(page, loaded)
    const kind = choices.length ? 'choice' : answerKind(loaded.Content)
    const input = common.showAnswer ? loaded.Content.trim() : await ask(loaded, { kind, choices }, signal)
    if (signal.aborted) return
    if (!input) {
      if (input === '') reading.readedItem.delete(loaded.ID)
      return happen({ what: 'silenced' })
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

  function acceptRightAnswer(element: Item0) {
    playAnswer(element.Aufilename0)
    setSMeffect(element.ID)
    if (isFreePage(state.runItem!.Type)) matching.match(element, 'answered')
  }

  return { judgeRead, answer }
}
export type Answering = ReturnType<typeof createAnswering>
