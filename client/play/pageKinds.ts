import { type GridPage, gridPages, type Item, isPlacedPage, type PlacedPage, placedPages } from '../../records/item'
import { answerKinds, isPause, type Item0 } from '../../records/item0'
import { bySeq } from '../../records/order'

/**
 * What an element is to the child. It follows from the page on which the element stands:
 * - `hear`: a tap reads it
 * - `follow`: a tap follows its link
 * - `choose`: a tap chooses it, rightly or wrongly
 * - `order`: a tap says that it comes next
 * - `fill`: a tap opens a keyboard for its blank
 * - `match`: a tap copies its picture or text to its partners, or theirs to it
 * - `pause`: reading stops at it
 */
export type Task = 'hear' | 'follow' | 'choose' | 'order' | 'fill' | 'match' | 'pause'

type Tasks = (element: Item0, page: Item) => Task

/** The `Piclink` and `Txtlink` that match elements on a tap. */
const tapMatches: Record<PlacedPage, readonly number[]> = { [placedPages.reading]: [3], [placedPages.free]: [1, 2, 3, 4] }

const placedTask =
  (kind: PlacedPage): Tasks =>
  (element, page) => {
    if (isPause(element)) return 'pause'
    if (kind === placedPages.free && element.Link.trim()) return 'follow'
    const matches = [element.Piclink, element.Txtlink].some((action) => tapMatches[kind].includes(action))
    if (element.Content) return matches && partnersOf(page, element).length ? 'match' : 'fill'
    return element.Correct <= answerKinds.right ? 'choose' : 'hear'
  }

/** How each kind of page works. Whatever else treats them apart in the player and the designer follows from these tasks. */
const tasks: Record<PlacedPage | GridPage, Tasks> = {
  [placedPages.reading]: placedTask(placedPages.reading),
  [placedPages.free]: placedTask(placedPages.free),
  [gridPages.choice]: () => 'choose',
  [gridPages.ordering]: () => 'order',
  [gridPages.relation]: ({ Content }) => (Content ? 'fill' : 'hear'),
}

/** Returns what an element is to the child. On a page of a type that an administrator has added he hears everything. */
export const taskOn = (page: Item, element: Item0): Task => tasks[page.Type as PlacedPage]?.(element, page) ?? 'hear'

/**
 * Returns whether an answer that a child picks is right. One that was made to be read aloud is too: it was a text of another kind of
 * page, or was added like one.
 */
export const isRightAnswer = ({ Correct }: Pick<Item0, 'Correct'>) =>
  Correct === answerKinds.right || Correct === answerKinds.readAloud

/** Which elements are right answers, and so must be found before the page is solved. */
const isAnswer: Record<Task, (element: Item0) => boolean> = {
  hear: () => false,
  follow: () => false,
  pause: () => false,
  choose: isRightAnswer,
  order: isRightAnswer,
  fill: () => true,
  match: () => true,
}

/** On a page whose elements are placed freely, the author may ask for an order too. */
export const isInOrder = ({ Ano, Type }: Pick<Item, 'Ano' | 'Type'>) => Number(Ano) === 1 && isPlacedPage(Type)

/** Returns the page's right answers, in the order in which they must be found if there is one. */
export function getCorrectItem(page: Item): Item0[] {
  const answers = (page.itemvs ?? []).filter((element) => isAnswer[taskOn(page, element)](element))
  const isOrdered = isInOrder(page) || answers.some((answer) => taskOn(page, answer) === 'order')
  return isOrdered ? answers.toSorted(bySeq) : answers
}

/** How the child answers an element: he picks it among others, or writes or changes something in it. What he only hears has no answer. */
const answeredBy: Record<Task, 'picking' | 'filling' | undefined> = {
  hear: undefined,
  follow: undefined,
  pause: undefined,
  choose: 'picking',
  order: 'picking',
  fill: 'filling',
  match: 'filling',
}
export const isPicking = (task: Task) => answeredBy[task] === 'picking'
export const isFilling = (task: Task) => answeredBy[task] === 'filling'

/** Returns an element as it stands before the child has done anything. What a blank counts as shows when it is filled in. */
export function unanswered(page: Item, element: Item0): Item0 {
  const task = taskOn(page, element)
  if (task === 'pause' || (isPicking(task) && !isRightAnswer(element))) return element
  const Correct = isPicking(task) ? answerKinds.right : answerKinds.readAloud
  return element.Correct === Correct ? element : { ...element, Correct }
}

const normalize = (content: string) => content.replace(/ /, '').replace(/\n/, '')

/** Returns the static elements that an element can be matched with: those with the same `Content`. */
export const partnersOf = ({ itemvstatics = [] }: Item, { ID, Content }: Item0): Item0[] =>
  itemvstatics.filter((other) => other.ID !== ID && other.Content && normalize(other.Content) === normalize(Content))
