/* oxlint-disable import/default -- Vite inlines these workers, so they also run without the server */
import { withChildren } from '../../records/copies'
import { lessonTypes } from '../../records/lesson'
import type { FileItem, FileLesson } from '../../records/lessonFile'
import { runWorker } from '../core/files/worker'
import { completeItem, completeLesson } from './copies'
import { lessons, refuse } from './store'
import PackWorker from './packWorker?worker&inline'
import type { Unpacked } from './unpackWorker'
import UnpackWorker from './unpackWorker?worker&inline'

/** Returns a record's content fields with their values: object URLs, or placeholders while a file is being read. */
const contentsOf = (record: object) => Object.entries(record).filter(([field]) => field.includes('filecontent'))

/** Returns all records of a lesson that can hold media: itself, its scenes, its items and their variants in other voices. */
const recordsOf = (lesson: FileLesson): object[] => [lesson, ...lesson.selectcartoons, ...itemRecords(lesson.itemvs)]
const itemRecords = (items: readonly FileItem[]) => withChildren(items).flatMap((item) => [item, ...item.audios])

/** Returns the lessons of a lesson file. */
export async function readLessons(file: Blob): Promise<FileLesson[]> {
  const unpacked = runWorker<Unpacked>(new UnpackWorker(), file)
  const { lessons, media } = await unpacked.catch(() => refuse('课件文件已损坏，无法读取！'))
  const areLessons = Array.isArray(lessons) && lessons.every(({ Type }) => Object.values(lessonTypes).includes(Type))
  if (!areLessons || !lessons.length) refuse('这不是课件文件！')
  const completed = lessons.map((lesson) => completeLesson(lesson))
  await attachMedia(completed.flatMap(recordsOf), media)
  return completed
}

/** Returns the pages or elements of a file that the server has sent. */
export async function readItems(file: Blob): Promise<FileItem[]> {
  const { lessons: records, media } = await runWorker<Unpacked>(new UnpackWorker(), file)
  const items = (records as FileItem[]).map((item) => completeItem(item))
  await attachMedia(itemRecords(items), media)
  return items
}

/** Replaces the placeholders in the records' content fields with object URLs of their media. */
async function attachMedia(records: readonly object[], media: Unpacked['media']) {
  const urls = new Map<unknown, string>()
  for (const [name, blob] of media) {
    urls.set(name, URL.createObjectURL(blob))
    // Creating a URL takes a moment, so the loop yields now and then to keep the page responsive.
    if (urls.size % 10 === 0) await new Promise((resolve) => setTimeout(resolve))
  }
  // Any other value is cleared, so that a file cannot bring URLs of its own.
  for (const record of records)
    for (const [field, content] of contentsOf(record)) Object.assign(record, { [field]: urls.get(content) ?? '' })
}

/** Returns a lesson file with the given lessons. */
export const packLessons = (exported: readonly FileLesson[]) => runWorker<Blob>(new PackWorker(), exported)

/** Returns pages or elements as JSON, with their media embedded. */
export async function itemsAsJson(items: readonly FileItem[]) {
  const packed = await runWorker<Blob>(new PackWorker(), items)
  return new Response(packed.stream().pipeThrough(new DecompressionStream('gzip'))).blob()
}

const urlsIn = (listed: readonly FileLesson[]) =>
  new Set(listed.flatMap(recordsOf).flatMap((record) => contentsOf(record).map(([, url]) => url)))

/** Revokes the object URLs of closed lessons, except those that an open lesson still uses. */
export function releaseMedia(closed: readonly FileLesson[]) {
  const used = urlsIn(lessons.value)
  for (const url of urlsIn(closed)) if (!used.has(url)) URL.revokeObjectURL(url)
}
