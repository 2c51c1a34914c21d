import { seqStep } from './order'

/** Page lessons that play one after the other. */
export const film = {
  ID: 0,
  /** its owner */
  Userid: 0,
  Title: '',
  Seq: 0,
  /** the lesson at which playing resumes */
  Lid0: 0,
  /** comma list of its lessons, in their order */
  Lids: '',
}
export type Film = typeof film

/**
 * Rotates a film's lessons so that the one `step` places after `lid` comes first. Returns an empty list if `lid` is not among
 * them.
 */
export function rotateLessons(lessons: readonly number[], lid: number, step: 1 | 0 | -1 = 0): number[] {
  const index = lessons.indexOf(lid)
  if (index < 0) return []
  const first = (index + step + lessons.length) % lessons.length
  return [...lessons.slice(first), ...lessons.slice(0, first)]
}

/** Returns a film's lessons, which are numbered 10, 20, 30, after the one at `index` has been given a new order number. */
export function moveToNumber<T>(lessons: readonly T[], index: number, orderNumber: number): T[] {
  const place = orderNumber / seqStep
  const target = Math.floor(place) - (place > index ? 1 : 0)
  return lessons.toSpliced(index, 1).toSpliced(Math.max(0, target), 0, lessons[index]!)
}
