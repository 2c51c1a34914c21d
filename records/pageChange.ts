import { boxFieldNames, type ElementLayout, pageHeightOf } from './boxes'
import { isJudgedPage, isPlacedPage, type Item } from './item'
import { answerKinds, type Item0, item0, uses } from './item0'
import { isPageLesson, lessonTypes } from './lesson'
import { bySeq } from './order'
import { type Placed, placeAnswers } from './placement'
import { isOneOf, pick } from './record'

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

/** What the kind of its page changes in an element. */
const changedFields = ['Static', 'Correct', 'Seq', 'Otherrole', 'Ownlayout', 'Fsize1', ...boxFieldNames] as const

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

/** The boxes of an answer in a grid, which has no place of its own yet. */
export const noPlace = pick(item0, [...boxFieldNames, 'Ownlayout'])

type Boxed = ElementLayout & Pick<Item0, 'Static'>
const isAnswer = ({ Static }: Pick<Item0, 'Static'>) => Static === uses.dynamic
export const lacksPlace = (element: Boxed) =>
  isAnswer(element) && boxFieldNames.every((field) => element[field] === noPlace[field])

/** Answers that were added to a grid once took over the place of another. */
const hasTakenPlace = <E extends Item0>(element: E, elements: readonly E[]) =>
  isAnswer(element) &&
  !element.Otherrole &&
  elements.some(
    (other) =>
      other.ID < element.ID && (['Left0', 'Top0', 'Width0', 'Height0'] as const).every((side) => other[side] === element[side]),
  )

/** Returns the changes to an element that has come to another page. Its order there, and its place in a grid, mean nothing here. */
const changesOfCopy = (element: Item0, from: Ground, to: Ground): Partial<Item0> => ({
  Otherrole: element.Otherrole.replace(/[^,]+$/, String(element.Seq)),
  ...(isAnswer(element) && !(from.placed && to.placed) && noPlace),
})

/**
 * Returns the changes to elements whose page has become another kind. With `others`, which were there before them, they are
 * copies from a page of the kind `from` instead.
 */
export function changesOnPage<E extends Item0 & Placed>(
  elements: readonly E[],
  from: Ground,
  to: Ground,
  page: Pick<Item, 'Bgheight' | 'Bgfixed'>,
  others?: readonly E[],
): Map<E, Partial<Item0>> {
  const changed = elements.map((element) => {
    const before = others ? { ...element, ...changesOfCopy(element, from, to) } : element
    const isUnplaced = !from.placed && to.placed && (lacksPlace(before) || (from.judged && hasTakenPlace(before, elements)))
    const after = from.judged === to.judged ? before : { ...before, ...changeRole(before, to.judged) }
    return { element, isUnplaced, after }
  })
  // What has been added since the page was of that kind follows what was there then.
  const isKnown = ({ element }: { element: E }) => !!others || from.judged === to.judged || !!element.Otherrole
  const last = Math.max(0, ...changed.filter(isKnown).map(({ after }) => after.Seq))
  for (const each of changed) if (!isKnown(each)) each.after.Seq += last
  const standing = changed.filter(({ isUnplaced }) => !isUnplaced).map(({ after }) => after)
  const unplaced = changed.filter(({ isUnplaced }) => isUnplaced).toSorted((a, b) => bySeq(a.after, b.after))
  const layouts = placeAnswers(
    unplaced.map(({ after }) => ({ ...after, ...noPlace })),
    [...(others ?? []), ...standing],
    pageHeightOf(page),
  )
  for (const [i, each] of unplaced.entries()) each.after = { ...each.after, ...noPlace, ...layouts[i] }
  return new Map(changed.map(({ element, after }) => [element, pick(after, changedFields)]))
}
