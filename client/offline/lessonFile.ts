import { lessonTypes } from '../../records/lesson'
import { isOneOf } from '../../records/record'
import { withChildren } from '../../records/copies'
import { type FileItem, type FileLesson, restoreTypes, SharedPictures } from '../../records/lessonFile'
import type { Lessonaudio } from '../../records/media'
import { inTimeSlices } from '../core/timeSlices'
import { assignNewIDs, completeItem, completeLesson, renewVoices } from './copies'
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
      const pictures = new SharedPictures()
      for await (const page of inTimeSlices(pages)) for (const record of withChildren([page])) pictures.add(record)
      pictures.add(lesson)
      pictures.fill()
      const [newIDs, voiceIDs] = [new Map<number, number>(), renewVoices(lesson)]
      for await (const page of inTimeSlices(pages)) for (const pair of assignNewIDs([page], voiceIDs)) newIDs.set(...pair)
      complete.push(completeLesson(lesson, pages, newIDs))
    }
    return complete
  }

  return unpack(file, completeLessons, completePage)
}

/** A page or element that travels alone, with the voice versions that it has sounds in. */
export type TravellingItem = FileItem & { lessonaudios: Lessonaudio[] }

/** Returns the pages or elements of a file that the server has sent. */
export const readItems = (file: Blob): Promise<TravellingItem[]> =>
  unpack(file, async (json) => (json as object[]).map((item) => completeItem(item) as TravellingItem))

/** Returns pages or elements as JSON, with their media embedded. */
export async function itemsAsJson(items: readonly TravellingItem[]) {
  const { file, unreadable } = await pack(items)
  if (unreadable) refuse(`${unreadable}读不出来，请重新放入！`)
  return new Response(file.stream().pipeThrough(new DecompressionStream('gzip'))).blob()
}
