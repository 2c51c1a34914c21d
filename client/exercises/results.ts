import type { Item } from '../../records/item'
import type { Stepresult } from '../../records/result'
import type { Exercise } from './exercise'

/** Returns the entry of a question. A saved record may hold the ID as text. */
export const resultOf = (results: readonly Stepresult[], questionId: number) =>
  results.find(({ id }) => Number(id) === questionId)

/** Returns the entry of a question for writing, and appends an empty one if there is none. */
export function entryFor(results: Stepresult[], questionId: number): Stepresult {
  if (!resultOf(results, questionId)) results.push({ id: questionId, c: 0, t: 0, sf: '', wf: '' })
  return resultOf(results, questionId)!
}

/** After this many wrong answers a question no longer holds back a child who may not skip. */
export const maxMisses = 3

/** Returns how many wrong answers a question has got. */
export function missesOf(results: readonly Stepresult[], questionId: number) {
  const entry = resultOf(results, questionId)
  return entry ? entry.t - entry.c : 0
}

/**
 * Returns whether a question has got more wrong answers than it takes to try everything out. It is asked until a child makes no
 * mistake, and might hold him for ever.
 */
export const isTooHard = (results: readonly Stepresult[], { ID, itemvs = [] }: Pick<Item, 'ID' | 'itemvs'>) =>
  missesOf(results, ID) >= maxMisses * Math.max(1, itemvs.length)

/** Counts one attempt at a question, and keeps the words of a wrong answer. */
export function countAnswer(
  { results, mistakes }: Pick<Exercise, 'results' | 'mistakes'>,
  questionId: number,
  isRight: boolean,
  words = '',
) {
  const entry = entryFor(results, questionId)
  entry.c += Number(isRight)
  entry.t++
  if (!isRight && words) mistakes.set(questionId, [...new Set(mistakes.get(questionId)).add(words)])
}

/** Returns a recording or a handwriting as a data URL of the given type, whatever the stored text claims to be. */
export const asDataUrl = (type: 'audio/wav' | 'image/png', stored: string) =>
  `data:${type};base64,${stored.slice(stored.indexOf(',') + 1)}`
