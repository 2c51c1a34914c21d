import { lessonTypes } from '../../records/lesson'
import { isOneOf } from '../../records/record'
import { type FileItem, type FileLesson, restoreTypes } from '../../records/lessonFile'
import { inTimeSlices } from '../core/timeSlices'
import { completeItem, completeLesson, renewIDs } from './copies'
import { pack } from './pack'
import { refuse } from './store'
import { unpack } from './unpack'

/** Returns the lessons of a lesson file. */
export function readLessons(file: Blob): Promise<FileLesson[]> {
  const completed = new Map<object, FileItem>()

  /** Pages are completed while the rest is still being unzipped, which leaves little to do at the end. */
  function completePage(record: object, depth: number) {
    if (depth !== 1 || !('itemvs' in record)) return
    restoreTypes([record], 'item', refuse)
    completed.set(record, completeItem(record))
  }

  async function completeLessons(json: unknown) {
    const found = restoreTypes(json, 'lesson', refuse, completed)
    // A lesson of an unknown type beside others is listed and saved with them, but has no player.
    if (!found.some(({ Type }) => isOneOf(Object.values(lessonTypes), Type))) refuse('这不是课件文件！')
    const complete: FileLesson[] = []
    for await (const lesson of inTimeSlices<Partial<FileLesson>>(found)) {
      const pages = (lesson.itemvs ?? []).map((page) => completed.get(page) ?? completeItem(page))
      const newIDs = new Map<number, number>()
      for await (const page of inTimeSlices(pages)) for (const pair of renewIDs([page], lesson)) newIDs.set(...pair)
      complete.push(completeLesson(lesson, pages, newIDs))
    }
    return complete
  }

  return unpack(file, completeLessons, completePage)
}

/** Returns the pages or elements of a file that the server has sent. */
export const readItems = (file: Blob): Promise<FileItem[]> =>
  unpack(file, async (json) => (json as object[]).map((item) => completeItem(item)))

/** Returns pages or elements as JSON, with their media embedded. */
export async function itemsAsJson(items: readonly FileItem[]) {
  const { file, unreadable } = await pack(items)
  if (unreadable) refuse(`${unreadable}读不出来，请重新放入！`)
  return new Response(file.stream().pipeThrough(new DecompressionStream('gzip'))).blob()
}
