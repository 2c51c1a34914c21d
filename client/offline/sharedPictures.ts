import { withChildren } from '../../records/copies'
import { type FileLesson, itemFiles, lessonFiles } from '../../records/lessonFile'
import { inTimeSlices } from '../core/timeSlices'
import { isOnServer } from './replies'

/*
 * A picture that links to another one of its lesson is embedded in the file only once. The other places name its file on the
 * server, and have no content.
 */

type Fields = Record<string, string>

const pictures = Object.entries({ ...itemFiles, ...lessonFiles }).flatMap(([name, content]) => {
  const slot = /^Picfilename(\d*)/.exec(name)?.[1]
  return slot === undefined ? [] : [{ name, content, link: `Piclinkid${slot}` }]
})

/** Gives each place of a newly opened lesson its picture. */
export async function fillReferences(lesson: FileLesson) {
  const embedded = new Map<string, string>()
  const parts = [[lesson], ...lesson.itemvs.map((page) => withChildren([page]))] as unknown as Fields[][]
  for await (const records of inTimeSlices(parts))
    for (const record of records)
      for (const { name, content } of pictures) if (record[content]) embedded.set(record[name]!, record[content])
  for await (const records of inTimeSlices(parts))
    for (const record of records)
      for (const { name, content } of pictures)
        if (!record[content] && isOnServer(record[name])) record[content] = embedded.get(record[name]!) ?? ''
  return lesson
}

/** Returns a function that takes the pictures out of a lesson's records that an earlier one has embedded. */
export function withoutRepetitions() {
  const embedded = new Map<string, string>()
  return (record: object) => {
    const fields = { ...record } as Fields
    for (const { name, content, link } of pictures) {
      const [file, picture] = [fields[name]!, fields[content]]
      if (!picture || !isOnServer(file)) continue
      if (fields[link] && embedded.get(file) === picture) fields[content] = ''
      else embedded.set(file, picture)
    }
    return fields
  }
}
