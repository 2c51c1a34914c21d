import { withChildren } from '../../records/copies'
import type { FileLesson } from '../../records/lessonFile'
import { isOnServer, sharedFiles } from '../../records/sharedPictures'
import { inTimeSlices } from '../core/timeSlices'

type Fields = Record<string, string | number>

/** Gives each place of a newly opened lesson its picture, which from then on is its own and can be drawn on. */
export async function fillReferences(lesson: FileLesson) {
  const embedded = new Map<unknown, string | number>()
  const parts = [[lesson], ...lesson.itemvs.map((page) => withChildren([page]))] as unknown as Fields[][]
  for await (const records of inTimeSlices(parts))
    for (const record of records)
      for (const { name, content } of sharedFiles) if (record[content]) embedded.set(record[name], record[content])
  for await (const records of inTimeSlices(parts))
    for (const record of records)
      for (const { name, content, link } of sharedFiles) {
        if (!record[content] && isOnServer(record[name])) record[content] = embedded.get(record[name]) ?? ''
        if (record[content] && link) record[link] = 0
      }
  return lesson
}
