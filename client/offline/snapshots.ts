import type { FileLesson } from '../../records/lessonFile'
import { bySeq } from '../../records/order'
import { inTimeSlices } from '../core/timeSlices'

/** All values in a lesson, for detecting unsaved changes. Unlike JSON text, the list does not copy its data URLs. */
type Snapshot = unknown[]

/** Each lesson as it was last opened or saved. */
const saved = new WeakMap<FileLesson, Snapshot>()

/** Appends the values in a record and its nested records to a list, and returns the list. */
export function valuesIn(record: object, values: Snapshot = []) {
  for (const value of Object.values(record)) {
    if (value && typeof value === 'object') valuesIn(value, values)
    else values.push(value)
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
    const values: Snapshot = []
    for await (const part of inTimeSlices(partsOf(lesson))) valuesIn(part, values)
    snapshots.set(lesson, values)
  }
  return snapshots
}

export function markSaved(snapshots: ReadonlyMap<FileLesson, Snapshot>) {
  for (const [lesson, snapshot] of snapshots) saved.set(lesson, snapshot)
}

export const areEqual = (before: readonly unknown[] = [], now: readonly unknown[]) =>
  before.length === now.length && now.every((value, i) => Object.is(value, before[i]))

export const isSaved = (lesson: FileLesson) => areEqual(saved.get(lesson), valuesIn(partsOf(lesson)))
