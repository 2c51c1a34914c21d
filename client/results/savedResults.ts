import type { Stepresult } from '../../records/result'

/** Returns the entries of a saved record, or undefined if its text is damaged. The server stores it unread. */
export function parseStepresults(text: string): Stepresult[] | undefined {
  try {
    return (JSON.parse(text) as Partial<Stepresult>[]).map(({ id, c, t, sf, wf }) => ({
      id: Number(id),
      c: Number(c) || 0,
      t: Number(t) || 0,
      sf: String(sf ?? ''),
      wf: String(wf ?? ''),
    }))
  } catch {
    return undefined
  }
}

/** Returns the first record of each lesson, in their order. */
export function firstOfEachLesson<R extends { Lessonid: number }>(records: readonly R[]): R[] {
  const seen = new Set<number>()
  return records.filter(({ Lessonid }) => !seen.has(Lessonid) && seen.add(Lessonid))
}
