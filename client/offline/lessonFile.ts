/* oxlint-disable import/default -- Vite inlines this worker, so it also runs without the server */
import { withChildren } from '../../records/copies'
import { isContentField } from '../../records/jsonWithMedia'
import { lessonTypes } from '../../records/lesson'
import { type FileItem, type FileLesson, restoreTypes } from '../../records/lessonFile'
import { runWorker } from '../core/files/worker'
import { completeItem, completeLesson } from './copies'
import { lessons, refuse } from './store'
import { unpack } from './unpack'
import PackWorker from './packWorker?worker&inline'

/** Returns a record's content fields with their values: object URLs, or '' for none. */
const contentsOf = (record: object) => Object.entries(record).filter(([field]) => isContentField(field))

/** Returns all records of a lesson that can hold media: itself, its scenes, its items and their variants in other voices. */
const recordsOf = (lesson: FileLesson): object[] => [lesson, ...lesson.selectcartoons, ...itemRecords(lesson.itemvs)]
const itemRecords = (items: readonly FileItem[]) => withChildren(items).flatMap((item) => [item, ...item.audios])

/** Returns the lessons of a lesson file. */
export const readLessons = (file: Blob): Promise<FileLesson[]> =>
  unpack(file, (json) => {
    const found = restoreTypes(json, 'lesson', refuse)
    // A lesson of an unknown type beside others is listed and saved with them, but has no player.
    if (!found.some(({ Type }) => Object.values(lessonTypes).includes(Type as number))) refuse('这不是课件文件！')
    return found.map((lesson) => completeLesson(lesson))
  })

/** Returns the pages or elements of a file that the server has sent. */
export const readItems = (file: Blob): Promise<FileItem[]> =>
  unpack(file, (json) => (json as object[]).map((item) => completeItem(item)))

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
