/* oxlint-disable import/default -- Vite makes workers of these files; they come along, and so run without the server */
import { lessonTypes } from '../../records/lesson'
import type { FileLesson } from '../../records/lessonFile'
import { runWorker } from '../core/files/worker'
import { wholeLesson } from './copies'
import { lessons, partsOf, refuse } from './lessons'
import PackWorker from './packWorker?worker&inline'
import type { Unpacked } from './unpackWorker'
import UnpackWorker from './unpackWorker?worker&inline'

/** Content fields of records, of which each may hold what stands for a file. */
const contentsOf = (record: object) => Object.entries(record).filter(([field]) => field.includes('filecontent'))

/** A lesson with its scenes, its pages and their elements, and what these say in other voices. */
const recordsOf = (lesson: FileLesson): object[] => [
  lesson,
  ...lesson.selectcartoons,
  ...partsOf(lesson.itemvs).flatMap((part) => [part, ...part.audios]),
]

/** The lessons of a lesson file. */
export async function readLessons(file: Blob): Promise<FileLesson[]> {
  const unpacked = runWorker<Unpacked>(new UnpackWorker(), file)
  const { lessons, media } = await unpacked.catch(() => refuse('课件文件已损坏，无法读取！'))
  const known = Array.isArray(lessons) && lessons.every(({ Type }) => Object.values(lessonTypes).includes(Type))
  if (!known || !lessons.length) refuse('这不是课件文件！')
  const whole = lessons.map((lesson) => wholeLesson(lesson))
  const addresses = new Map<unknown, string>()
  for (const [name, medium] of media) {
    addresses.set(name, URL.createObjectURL(medium))
    // Each takes the browser a moment, in which the page would stand still.
    if (addresses.size % 10 === 0) await new Promise((resolve) => setTimeout(resolve))
  }
  // Nothing else in a file may pass for the address of a medium.
  for (const record of whole.flatMap(recordsOf))
    for (const [field, content] of contentsOf(record)) Object.assign(record, { [field]: addresses.get(content) ?? '' })
  return whole
}

/** A lesson file with the given lessons. */
export const packLessons = (taken: readonly FileLesson[]) => runWorker<Blob>(new PackWorker(), taken)

const addressesIn = (listed: readonly FileLesson[]) =>
  new Set(listed.flatMap(recordsOf).flatMap((record) => contentsOf(record).map(([, address]) => address)))

/** Frees the memory of media that went with their lessons, and of which no copy stays open. */
export function forgetMedia(gone: readonly FileLesson[]) {
  const used = addressesIn(lessons.value)
  for (const address of addressesIn(gone)) if (!used.has(address)) URL.revokeObjectURL(address)
}
