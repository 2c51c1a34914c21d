import type { FileLesson } from '../../records/lessonFile'
import { bySeq } from '../../records/order'
import { inTimeSlices } from '../core/timeSlices'
import { knownMedia } from './objectUrls'

/** All values in a record, for detecting changes. Unlike JSON text, the list does not copy its data URLs. */
type Values = unknown[]
/** the values in each part of a lesson */
type Snapshot = Values[]

/** Each lesson as it was last opened or saved. */
const saved = new WeakMap<FileLesson, Snapshot>()

/** Appends the values in a record and its nested records to a list, and returns the list. */
export function valuesIn(record: object, values: Values = []) {
  for (const value of Object.values(record)) {
    if (value && typeof value === 'object') valuesIn(value, values)
    else values.push(value)
    if (typeof value === 'string' && value.startsWith('blob:')) knownMedia.add(value)
  }
  return values
}

/** The lists of lessons and of voice versions renumber their rows, which is no change of a lesson. */
const unnumbered = (record: object) => ({ ...record, Seq: 0 })

/** Returns a lesson in parts that are each quick to walk. */
const partsOf = ({ itemvs, lessonaudios, ...own }: FileLesson) => [
  unnumbered(own),
  lessonaudios.toSorted(bySeq).map(unnumbered),
  ...itemvs,
]

export async function takeSnapshots(lessons: readonly FileLesson[]) {
  const snapshots = new Map<FileLesson, Snapshot>()
  for (const lesson of lessons) {
    const snapshot: Snapshot = []
    for await (const part of inTimeSlices(partsOf(lesson))) snapshot.push(valuesIn(part))
    snapshots.set(lesson, snapshot)
  }
  return snapshots
}

export function markSaved(snapshots: ReadonlyMap<FileLesson, Snapshot>) {
  for (const [lesson, snapshot] of snapshots) saved.set(lesson, snapshot)
}

export const areEqual = (before: readonly unknown[] = [], now: readonly unknown[]) =>
  before.length === now.length && now.every((value, i) => Object.is(value, before[i]))

/** For a page that is about to go: to compare a large lesson in one go stops the browser for a moment. */
export function isSaved(lesson: FileLesson) {
  const [before = [], parts] = [saved.get(lesson), partsOf(lesson)]
  return before.length === parts.length && parts.every((part, i) => areEqual(before[i], valuesIn(part)))
}

/** Returns the lessons that have changed since they were opened or saved. */
export async function findChanged(lessons: readonly FileLesson[]) {
  const changed: FileLesson[] = []
  for (const lesson of lessons) {
    const [before = [], parts] = [saved.get(lesson), partsOf(lesson)]
    let equal = 0
    for await (const part of inTimeSlices(parts)) {
      if (!areEqual(before[equal], valuesIn(part))) break
      equal++
    }
    if (equal < parts.length || equal < before.length) changed.push(lesson)
  }
  return changed
}
