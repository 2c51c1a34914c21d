import type { Item } from '../../records/item'
import { answerKinds, displays, type Item0 } from '../../records/item0'
import { type Lesson, lessonTypes } from '../../records/lesson'
import { bySeq } from '../../records/order'
import { shuffled } from '../core/shuffle'
import { type AnswerQuestion, answerKind, choicesIn } from '../play/blank'

/** Returns the questions in the order that the answering steps ask them: the lesson's own, or a new random one. */
export const questionOrder = ({ Quo, itemvs = [] }: Lesson) => (Quo ? itemvs : shuffled(itemvs))

/** In a relations lesson an answer with a filling is a statement to complete; the others are given. */
export const isStatement = (answer: Item0) => !!answer.Content

/** Returns the answers that a child has to find in a lesson of that type; in a sorting lesson, in their right order. */
export function answersToFind(type: number, { itemvs = [] }: Item): Item0[] {
  if (type === lessonTypes.relations) return itemvs.filter(isStatement)
  const right = itemvs.filter(({ Correct }) => Correct === answerKinds.right)
  return type === lessonTypes.sorting ? right.toSorted(bySeq) : right
}

/**
 * Returns what is shown of a question that is to be answered. A word that is its own answer is asked by what its answers don't
 * show, which would give it away: by its picture where they are texts, and by its text where they are pictures.
 */
export function askedBy({ Type, Txtpic, Txtpic0 }: Lesson, question: Item): number {
  const isOwnAnswer = answersToFind(Type, question).some(({ Title }) => Title === question.Title)
  if (!isOwnAnswer || Txtpic !== displays.both || !question.Picfilename) return Txtpic
  if (Txtpic0 === displays.both) return Txtpic
  return Txtpic0 === displays.picture ? displays.text : displays.picture
}

export const givenFirst = (answers: readonly Item0[]) => answers.toSorted((a, b) => +isStatement(a) - +isStatement(b))

/** Returns the keyboard for a statement. A list of choices always includes the right one, so that it can be answered. */
export function keyboardFor(question: Pick<Item, 'Content'>, { Content }: Pick<Item0, 'Content'>): AnswerQuestion {
  if (!question.Content) return { kind: answerKind(Content) }
  return { kind: 'choice', choices: [...new Set([...choicesIn(question.Content), Content.trim()])], clearable: true }
}
