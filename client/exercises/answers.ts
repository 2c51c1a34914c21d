import type { Item } from '../../records/item'
import { answerKinds, type Item0 } from '../../records/item0'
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

export const givenFirst = (answers: readonly Item0[]) => answers.toSorted((a, b) => +isStatement(a) - +isStatement(b))

/** Returns the keyboard for a statement. A list of choices always includes the right one, so that it can be answered. */
export function keyboardFor(question: Pick<Item, 'Content'>, { Content }: Pick<Item0, 'Content'>): AnswerQuestion {
  if (!question.Content) return { kind: answerKind(Content) }
  return { kind: 'choice', choices: [...new Set([...choicesIn(question.Content), Content.trim()])], clearable: true }
}
