import { isFreePage, isPlacedPage } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { common } from '../../core/common'
import { notifyInfo } from '../../kit/messages'
import { type AnswerQuestion, answerKind, fillBlank, isRight, shortNumber } from '../../play/blank'
import { endSpeech, playEffect, speak } from '../../play/narration'
import { getCorrectItem, isFilling, isPicking, taskOn } from '../../play/pageKinds'
import { wait } from '../../play/task'
import { type Answer, type Answers, choicesFor, getCorrectAno, isFound, judge, judgeFilling } from './answers'
import { match } from './matching'
import type { Happening } from './play'
import { reading, setAnswers, verdictSound } from './reading'
import { isStarForfeited, isStarMissed, type ReaderState, stillToFind } from './state'

export interface AnsweringHost {
  /** Opens a keyboard and returns the answer: '' when it was cleared, undefined when the keyboard was closed or aborted. */
  askForAnswer(question: AnswerQuestion, signal: AbortSignal): Promise<string | undefined>
}

interface Dependencies {
  host: AnsweringHost
  happen(happening: Happening): void
  earnStar(): void
}

/** Takes the child's answers, judges them, and plays their sounds. */
export function createAnswering(state: ReaderState, { host, happen, earnStar }: Dependencies) {
  /**
   * Adds to the round's list. The last right answer earns the page its star, unless something wrong was chosen in its grid since it
   * was entered.
   */
  function give(answer: Omit<Answer, 'page'> & Required<Pick<Answer, 'verdict'>>) {
    const page = state.runItem!
    const hasAll = (given: Answers) => getCorrectItem(page).every(({ ID }) => isFound(given, ID))
    const before = { isSolved: state.isSolved, hasAll: hasAll(state.given), hasAllNow: hasAll(state.givenNow) }
    setAnswers([...reading.answers, { page: page.ID, ...answer }])
    // Solved again, a page that was asked anew has no former answers any more.
    if (state.isSolved) setAnswers(reading.answers.filter(({ page: id, isPast }) => id !== page.ID || !isPast))
    // A page that was finished can be answered again.
    const isLast = hasAll(state.given) && (!before.hasAll || (!before.hasAllNow && hasAll(state.givenNow)))
    if (isLast && !isStarForfeited(state)) earnStar()
    else if (isLast && isStarMissed(state)) notifyInfo('答对了！第一次就选对，才有星星。')
    if (isLast || (state.isSolved && !before.isSolved)) happen({ what: 'solved', praised: isLast && !isPlacedPage(page.Type) })
  }

  function hear({ ID }: Item0) {
    if (!state.touched.has(ID)) setAnswers([...reading.answers, { page: state.runItem!.ID, id: ID }])
  }

  /** Judges an element that is about to be read, and returns whether to read it, ask for its answer, or refuse it. */
  function judgeRead(element: Item0, byTap: boolean): 'read' | 'ask' | 'refused' {
    const page = state.runItem!
    const task = taskOn(page, element)
    // Only the child chooses and matches, and never autoplay.
    if (!byTap && (task === 'choose' || task === 'match')) return 'read'
    const isDue = !isFilling(task) || getCorrectAno(stillToFind(state), page, element)
    if (task !== 'choose' && isDue) {
      hear(element)
      return isFilling(task) ? 'ask' : 'read'
    }
    const verdict = task === 'choose' ? judge(stillToFind(state), page, element) : undefined
    playEffect(verdictSound(element, verdict === 'right'))
    if (verdict) give({ id: element.ID, verdict })
    happen({ what: 'asked' })
    return verdict ? 'read' : 'refused'
  }

  /** Reads an answer that was tapped in the page's grid, and judges it if it is a choice. What was put in order is only read. */
  function pick(answer: Item0) {
    const page = state.runItem!
    const task = taskOn(page, answer)
    const isJudged = isPicking(task) && !(task === 'order' && isFound(state.given, answer.ID))
    const verdict = isJudged ? judge(stillToFind(state), page, answer) : undefined
    happen({ what: 'interrupted', by: { does: 'answer', id: answer.ID, right: verdict && verdict === 'right' } })
    if (verdict) give({ id: answer.ID, verdict })
    else hear(answer)
  }

  /** Matches the element, or asks for its filling and judges it. `question` is over when the element was read. */
  async function answer({ ID }: Item0, question: Promise<void>, signal: AbortSignal) {
    const page = state.runItem!
    const loaded = page.itemvs!.find((element) => element.ID === ID)!
    if (taskOn(page, loaded) === 'match') {
      const matched = match(page, state.changes, { ...loaded, ...state.changes.get(ID) }, false, state.given)
      give({ id: ID, ...matched })
      return sayVerdict(loaded, true, [matched.partner], signal, question)
    }
    const choices = choicesFor(page, loaded)
    const kind = choices.length ? 'choice' : answerKind(loaded.Content)
    state.askedID = ID
    const input = common.showAnswer ? loaded.Content.trim() : await host.askForAnswer({ kind, choices }, signal)
    if (signal.aborted) return
    if (!input) {
      state.askedID = 0
      if (input === '') setAnswers(reading.answers.filter(({ id }) => id !== ID))
      return happen({ what: 'silenced' })
    }
    const right = isRight(kind, input, loaded.Content)
    const Title = fillBlank(loaded.Title, kind === 'number' ? shortNumber(input) : input)
    const partner = right && isFreePage(page.Type) ? match(page, state.changes, { ...loaded, Title }, true).partner : undefined
    state.askedID = 0
    give({ id: ID, verdict: judgeFilling(state.given, ID, right, !reading.lesson!.Hidenav), Title, partner })
    return sayVerdict(loaded, right, right ? [ID, partner] : [], signal)
  }

  /**
   * Plays the verdict's sound, and a second later the sentences that the answer completes, one after another. They end the question
   * if it is still being read, unless they wait for it.
   */
  async function sayVerdict(
    element: Item0,
    right: boolean,
    completed: readonly (number | undefined)[],
    signal: AbortSignal,
    question?: Promise<void>,
  ) {
    const { itemvs = [], itemvstatics = [] } = state.runItem!
    const files = completed.flatMap((id) => [...itemvs, ...itemvstatics].find(({ ID }) => ID === id)?.Aufilename0 || [])
    const sound = verdictSound(element, right)
    playEffect(sound)
    if (files.length && !question) endSpeech()
    if (sound && files.length) await wait(1, signal)
    await question
    for (const file of files) await speak({ file, lead: 0 }, { signal })
  }

  return { judgeRead, pick, answer }
}
export type Answering = ReturnType<typeof createAnswering>
