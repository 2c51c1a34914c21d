import { elementsOf } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { pick } from '../../../records/record'
import type { AnsweredElement, GivenAnswers } from '../../../records/result'
import { isFilling, isPicking, type Task, taskOn } from '../../play/pageKinds'
import { pictureFields } from './matching'
import { reading } from './reading'

const pages = () => reading.lesson?.itemvs ?? []

/** Returns the tasks of the lesson's elements by their IDs. */
const tasks = () =>
  new Map(pages().flatMap((page) => (page.itemvs ?? []).map((each): [number, Task] => [each.ID, taskOn(page, each)])))

/** Returns what the child has answered, in the form in which a record keeps it. What he only heard is not among it. */
export function answersToKeep(): GivenAnswers {
  const { readedItem, filled, changed, responses, gone } = reading
  // Reactive lists can't be copied to the device.
  const matched = [...responses].map(([id, others]): [number, number[]] => [id, [...others]])
  const answers: GivenAnswers = { chosen: [], filled: [...filled], changed: [], matched, gone: [...gone] }
  if (!readedItem.size && !changed.size) return answers
  const taskOf = tasks()
  answers.chosen = [...readedItem].filter((id) => isPicking(taskOf.get(id)!))
  const partners = new Set(matched.flatMap(([, others]) => others))
  const answered = [...changed].filter(([id]) => partners.has(id) || isFilling(taskOf.get(id)!))
  if (answered.length) {
    const elements = pages().flatMap(elementsOf)
    // A picture is kept as the element that it was copied from, since addresses change.
    answers.changed = answered.map(([id, { Title, Correct, Picfilename }]) => {
      const picture = Picfilename && elements.find((element) => element.Picfilename === Picfilename)?.ID
      return [id, { Title, Correct, ...(picture && { picture }) }]
    })
  }
  return answers
}

/** Puts answers back on the pages. */
export function putAnswers({ chosen, filled, changed, matched, gone }: GivenAnswers) {
  const elements = new Map<number, Item0>(
    pages()
      .flatMap(elementsOf)
      .map((element) => [element.ID, element]),
  )
  const fieldsOf = ({ picture, ...changes }: AnsweredElement): Partial<Item0> => {
    const source = picture && elements.get(picture)
    return { ...changes, ...(source && pick(source, pictureFields)) }
  }
  Object.assign(reading, {
    readedItem: new Set([...chosen, ...changed.map(([id]) => id)]),
    filled: new Set(filled),
    changed: new Map(changed.map(([id, changes]) => [id, fieldsOf(changes)])),
    responses: new Map(matched),
    gone: new Set(gone),
  })
}

/** Returns whether a page has answers of the child's. */
export function hasAnswersOn({ chosen, changed }: GivenAnswers) {
  const answered = new Set([...chosen, ...changed.map(([id]) => id)])
  return ({ itemvs = [] }: { itemvs?: readonly Item0[] }) => itemvs.some(({ ID }) => answered.has(ID))
}
