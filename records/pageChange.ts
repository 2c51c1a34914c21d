import { boxFieldNames, type ElementLayout, pageHeightOf } from './boxes'
import { isJudgedPage, isPlacedPage, type Item } from './item'
import { answerKinds, type Item0, item0, uses } from './item0'
import { isPageLesson, lessonTypes } from './lesson'
import { bySeq } from './order'
import { type Placed, placeAnswers } from './placement'
import { isOneOf } from './record'

/** What a page, or a question of an exercise, makes of its elements. */
export interface Ground {
  /** Answers are marked right or wrong. */
  judged: boolean
  /** All elements have their own position. Elsewhere the dynamic ones are answers in a grid. */
  placed: boolean
}

export function groundOf(lessonType: number, { Type }: Pick<Item, 'Type'>): Ground {
  const onPage = isPageLesson(lessonType)
  return {
    judged: onPage ? isJudgedPage(Type) : isOneOf<number>([lessonTypes.steps, lessonTypes.sorting], lessonType),
    placed: onPage && isPlacedPage(Type),
  }
}

type Role = Pick<Item0, 'Static' | 'Correct' | 'Seq'>

/**
 * An element has a role where answers are judged, and another one elsewhere. Returns the changes with which it takes up the one
 * that it has there, and keeps the one that it had until now. What was only an answer so far is read aloud.
 */
export function changeRole({ Static, Correct, Seq, Otherrole }: Role & Pick<Item0, 'Otherrole'>, judged: boolean) {
  const wasAnswer = !judged && Static === uses.dynamic && Correct <= answerKinds.right
  const kept = Otherrole.split(',').map(Number) as [Role['Static'], number, number]
  const role: Partial<Role> =
    kept.length === 3 ? { Static: kept[0], Correct: kept[1], Seq: kept[2] } : wasAnswer ? { Correct: answerKinds.readAloud } : {}
  return { ...role, Otherrole: [Static, Correct, Seq].join() }
}

/** An answer in a grid, whose boxes nobody has chosen. */
export const lacksPlace = (element: ElementLayout & Pick<Item0, 'Static'>) =>
  element.Static === uses.dynamic && boxFieldNames.every((field) => element[field] === item0[field])

/**
 * Returns the changes to elements whose page has become another kind, or that have come to a page of another kind. `others` were
 * there before them.
 */
export function changesOnPage<E extends Item0 & Placed>(
  elements: readonly E[],
  from: Ground,
  to: Ground,
  page: Pick<Item, 'Bgheight' | 'Bgfixed'>,
  others: readonly E[] = [],
): Map<E, Partial<Item0>> {
  const changes = new Map<E, Partial<Item0>>()
  if (from.judged !== to.judged) for (const element of elements) changes.set(element, changeRole(element, to.judged))
  if (from.placed || !to.placed) return changes
  const changed = elements.map((element) => ({ element, after: { ...element, ...changes.get(element) } }))
  const unplaced = changed.filter(({ after }) => lacksPlace(after)).toSorted((a, b) => bySeq(a.after, b.after))
  const standing = changed.filter((each) => !unplaced.includes(each)).map(({ after }) => after)
  const layouts = placeAnswers(
    unplaced.map(({ after }) => after),
    [...others, ...standing],
    pageHeightOf(page),
  )
  for (const [i, { element }] of unplaced.entries()) changes.set(element, { ...changes.get(element), ...layouts[i] })
  return changes
}
