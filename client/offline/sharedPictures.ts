import { withChildren } from '../../records/copies'
import { type FileLesson, itemFiles, lessonFiles } from '../../records/lessonFile'
import { inTimeSlices } from '../core/timeSlices'
import { isOnServer } from './replies'

/*
 * In a downloaded lesson, a picture that links to another one of the lesson has no content: it names the file that is embedded
 * there. While the lesson is open each place has its picture. Saved again, it is as it came, or a background that thirty pages
 * share would be in the file thirty times.
 */

type Fields = Record<string, string>

const pictures = Object.entries({ ...itemFiles, ...lessonFiles }).filter(([name]) => name.startsWith('Pic'))

/** The contents that came from elsewhere in the lesson, by their records and fields. */
const filled = new WeakMap<object, Fields>()

const recordsOf = (lesson: FileLesson) => [lesson, ...withChildren(lesson.itemvs)] as unknown as Fields[]

/** Gives each place of a newly opened lesson its picture. */
export async function fillReferences(lesson: FileLesson) {
  const embedded = new Map<unknown, string>()
  const records = recordsOf(lesson)
  for await (const record of inTimeSlices(records))
    for (const [name, content] of pictures) if (record[content]) embedded.set(record[name], record[content])
  for await (const record of inTimeSlices(records))
    for (const [name, content] of pictures) {
      const picture = !record[content] && isOnServer(record[name]) && embedded.get(record[name])
      if (!picture) continue
      record[content] = picture
      filled.set(record, { ...filled.get(record), [content]: picture })
    }
  return lesson
}

/** Returns a function that gives what the file holds of each record of a lesson. */
export function withReferences(lesson: FileLesson) {
  const isReference = (record: Fields, content: string) => !!record[content] && filled.get(record)?.[content] === record[content]
  const embedded = new Map<unknown, string>()
  for (const record of recordsOf(lesson))
    for (const [name, content] of pictures)
      if (record[content] && !isReference(record, content)) embedded.set(record[name], record[content])
  return <Record extends object>(record: Record): Record => {
    const stored = { ...record } as Fields
    for (const [name, content] of pictures) {
      if (!isReference(record as Fields, content)) continue
      // When the place that had it is gone, the first of the others embeds it.
      if (embedded.get(stored[name]) === stored[content]) stored[content] = ''
      else embedded.set(stored[name], stored[content]!)
    }
    return stored as Record
  }
}
