import type { Item } from '../../../records/item'
import { answerKinds, type Item0 } from '../../../records/item0'
import { choicesIn } from '../../play/blank'
import { isNext, withoutFound } from '../../play/ordering'
import { getCorrectItem, isInOrder, isRightAnswer, taskOn } from '../../play/pageKinds'
import { copiesOf } from './matching'

/**
 * What a child has given at one element. A round of the lesson is one list of these, `reading.answers`, and who corrects an answer
 * adds another. What is found, marked, solved, shown on the elements and stored follows from the list, by the functions here.
 */
export interface Answer {
  /** IDs of the page and of the element */
  page: number
  id: number
  /**
   * Without one he has only heard it. `partly`: it has more partners. `passed`: it is wrong, and he may go on. `early`: its turn was
   * still to come.
   */
  verdict?: 'right' | 'partly' | 'wrong' | 'passed' | 'early'
  /** the element's text, with what he has filled in */
  Title?: string
  /** ID of the element that it was matched with */
  partner?: number
  /** The page is asked anew since. A record keeps this until it is solved again. */
  isPast?: boolean
}
/** A list never changes, but gives way to another: a save, or a page that was entered, holds on to it as it was. */
export type Answers = readonly Answer[]

/** Returns what was given on a page since it was last asked anew. */
export const answersOn = ({ ID }: Pick<Item, 'ID'>, answers: Answers): Answers =>
  answers.filter(({ page, isPast }) => page === ID && !isPast)

/** Returns what a record keeps of a page. */
export function answersToStore(page: Pick<Item, 'ID'>, answers: Answers): Answers {
  const past = answers.filter(({ page: id, isPast }) => id === page.ID && isPast)
  return past.length ? past : answersOn(page, answers).filter(({ verdict }) => verdict && verdict !== 'early')
}

/** Returns the list after a page was asked anew. */
export const withPageAnew = (page: Pick<Item, 'ID'>, answers: Answers): Answers => [
  ...answers.filter((answer) => answer.page !== page.ID),
  ...answersToStore(page, answers).map((answer) => ({ ...answer, isPast: true })),
]

/** Returns the verdict on what was given last at an element. */
const verdictOn = (given: Answers, id: number) =>
  given.findLast((answer) => answer.id === id && answer.verdict && answer.verdict !== 'early')?.verdict

export const isFound = (given: Answers, id: number) => verdictOn(given, id) === 'right'
/** Returns whether the page no longer waits for an answer. */
export const isDone = (given: Answers, id: number) => isFound(given, id) || verdictOn(given, id) === 'passed'

/** Judges what was filled in. Who has no other way on may pass after three misses. */
export function judgeFilling(given: Answers, id: number, right: boolean, hasWayOn: boolean) {
  if (right) return 'right'
  const misses = given.filter((answer) => answer.id === id && (answer.verdict === 'wrong' || answer.verdict === 'passed'))
  return hasWayOn || misses.length < 2 ? 'wrong' : 'passed'
}

/** Returns the page's right answers for which it still waits. Where the order matters, the first is due. */
export function toFind(page: Item, given: Answers): Item0[] {
  const answers = getCorrectItem(page)
  const done = new Set(given.filter(({ verdict }) => verdict === 'right' || verdict === 'passed').map(({ id }) => id))
  return [...done].filter((id) => isDone(given, id) && answers.some(({ ID }) => ID === id)).reduce(withoutFound, answers)
}

/** Returns whether an answer counts now. Where the order matters, only the first remaining one does, or one equal to it. */
export function getCorrectAno(remaining: readonly Item0[], page: Item, element: Item0) {
  if (taskOn(page, element) === 'order') return isNext(remaining, element)
  if (!isInOrder(page) || !remaining.some(({ ID }) => ID === element.ID)) return true
  return remaining[0]!.Content === element.Content && isNext(remaining, element)
}

/** Judges an element that was chosen or put in order. */
export function judge(remaining: readonly Item0[], page: Item, element: Item0) {
  if (taskOn(page, element) === 'choose' && !isRightAnswer(element)) return 'wrong'
  return getCorrectAno(remaining, page, element) ? 'right' : 'early'
}

/** What answers have changed in an element. */
export type Changes = Partial<Item0> & { isGone?: boolean }

/** Returns what answers have changed on a page, by the IDs of elements. */
export function changesOn({ itemvs = [], itemvstatics = [] }: Item, given: Answers): Map<number, Changes> {
  const changes = new Map<number, Changes>()
  const change = (id: number, fields: Changes) => changes.set(id, { ...changes.get(id), ...fields })
  const standing = (id: number) => {
    const element = itemvs.find(({ ID }) => ID === id) ?? itemvstatics.find(({ ID }) => ID === id)
    return element && { ...element, ...changes.get(id) }
  }
  for (const [i, { id, verdict, Title, partner }] of given.entries()) {
    const isFilled = Title !== undefined
    // A corrected answer takes back what the one before it has changed.
    if (isFilled && given.some((later, j) => j > i && later.id === id && later.Title !== undefined)) continue
    if (isFilled) change(id, { Title, Correct: verdict === 'right' ? answerKinds.right : answerKinds.wrong })
    const [trigger, response] = [standing(id), partner && standing(partner)]
    if (trigger && response) for (const [to, fields] of copiesOf(trigger, response, isFilled)) change(to, fields)
  }
  return changes
}

/** Returns the page's choices if the element's answer is among them. They are stored as a comma list. */
export function choicesFor(page: Item, element: Item0): string[] {
  const choices = choicesIn(page.Content)
  return choices.includes(element.Content.trim()) ? choices : []
}
