/*
 * Turns the flat list of answers into the grouped lists of a record, and back. Both ways go page
 * by page through the lesson in `reading`, so it has to be set first: without one, nothing is
 * kept, and putting answers back sets an empty list. Verdicts are not stored as such but worked
 * out again from the lists an ID is in, so what one way writes must fit what the other reads.
 */
import { elementsOf, type Item } from '../../../records/item'
import { answerKinds, type Item0 } from '../../../records/item0'
import type { GivenAnswers } from '../../../records/result'
import { isFilling, isPicking, isRightAnswer, taskOn } from '../../play/pageKinds'
import { type Answer, answersToStore, changesOn, isFound } from './answers'
import { reading, setAnswers } from './reading'

const pages = () => reading.lesson?.itemvs ?? []

/** Returns what the child has answered, in the form in which a record keeps it. What he only heard is not among it. */
export function answersToKeep(answers = reading.answers): GivenAnswers {
  const kept: GivenAnswers = { chosen: [], filled: [], changed: [], matched: [], gone: [] }
  for (const page of answers.length ? pages() : []) {
    const given = answersToStore(page, answers)
    if (!given.length) continue
    const isOf = (is: typeof isPicking, id: number) => page.itemvs!.some((each) => each.ID === id && is(taskOn(page, each)))
    // An element matched with several partners has several answers but gives one ID here. One that
    // has only early answers gives none.
    const ids = [...new Set(given.filter(({ verdict }) => verdict !== 'early').map(({ id }) => id))]
    kept.chosen.push(...ids.filter((id) => isOf(isPicking, id)))
    // An ID gets in only once it is found, which is how a finished match is later told from one
    // still under way.
    kept.filled.push(...ids.filter((id) => isOf(isFilling, id) && isFound(given, id)))
    for (const id of ids) {
      const partners = given.filter((answer) => answer.id === id).flatMap(({ partner }) => partner ?? [])
      if (partners.length) kept.matched.push([id, partners])
    }
    for (const [id, { isGone, Title, Correct, Picfilename }] of changesOn(page, given)) {
      if (isGone) kept.gone.push(id)
      // A picture is kept as the element that it was copied from, since addresses change.
      const picture = Picfilename && elementsOf(page).find((element) => element.Picfilename === Picfilename)?.ID
      // An empty `Title` is still a change and is kept; only a missing one without a picture is
      // dropped.
      if (Title !== undefined || picture) kept.changed.push([id, { Title, Correct, ...(picture && { picture }) }])
    }
  }
  return kept
}

/** Returns the answers of a record on one page. */
function answersFrom(page: Item, { chosen, filled, changed, matched }: GivenAnswers): Answer[] {
  const [texts, partners] = [new Map(changed), new Map(matched)]
  const answer = ({ ID }: Item0, verdict: Answer['verdict'], more: Partial<Answer> = {}) => ({
    page: page.ID,
    id: ID,
    verdict,
    ...more,
  })
  const elements = new Map((page.itemvs ?? []).map((element) => [element.ID, element]))
  // `chosen` spans the whole lesson, so IDs of other pages find no element here and drop out.
  const picked = chosen.flatMap((id) => elements.get(id) ?? [])
  const isRight = (each: Item0) => taskOn(page, each) === 'order' || isRightAnswer(each)
  return [
    ...picked.map((each) => answer(each, isRight(each) ? 'right' : 'wrong')),
    ...[...elements.values()].flatMap((each) => {
      const [text, others = []] = [texts.get(each.ID), partners.get(each.ID)]
      if (taskOn(page, each) === 'fill')
        return text
          ? answer(each, text.Correct === answerKinds.right ? 'right' : 'wrong', { Title: text.Title, partner: others[0] })
          : []
      // With partners [3, 5], 3 comes back as partly and 5 as right if the element is in `filled`;
      // otherwise both are partly.
      const isLast = (i: number) => filled.includes(each.ID) && i === others.length - 1
      return others.map((partner, i) => answer(each, isLast(i) ? 'right' : 'partly', { partner }))
    }),
  ]
}

/** Puts answers back on the pages. */
export const putAnswers = (answers: GivenAnswers) => setAnswers(pages().flatMap((page) => answersFrom(page, answers)))

/** Returns whether a page has answers of the child's. */
export function hasAnswersOn({ chosen, changed }: GivenAnswers) {
  // A filled or matched element counts only through the change it left.
  const answered = new Set([...chosen, ...changed.map(([id]) => id)])
  return ({ itemvs = [] }: { itemvs?: readonly Item0[] }) => itemvs.some(({ ID }) => answered.has(ID))
}
