import { isContentField } from '../../records/jsonPieces'
import { describeMedium, type MediumPlace } from '../../records/jsonWithMedia'
import { type FileLesson, isRecord } from '../../records/lessonFile'
import { lessons } from './store'

/** Yields the object URLs in the content fields of a record and of those nested in it, each with its place. */
export function* objectUrlsIn(record: object, around: MediumPlace['records'] = []): Generator<MediumPlace & { url: string }> {
  const records = [...around, record as Record<string, unknown>]
  for (const field in record) {
    const value: unknown = record[field as keyof object]
    if (isRecord(value)) for (const nested of [value].flat().filter(isRecord)) yield* objectUrlsIn(nested as object, records)
    else if (typeof value === 'string' && value.startsWith('blob:') && isContentField(field)) yield { url: value, field, records }
  }
}

/** Returns the object URLs of the media in lessons. */
export const urlsIn = (listed: readonly FileLesson[]) =>
  new Set(listed.flatMap((lesson) => [...objectUrlsIn(lesson)].map(({ url }) => url)))

/** the object URLs that were found in open lessons, also of media that were replaced or deleted since */
export const knownMedia = new Set<string>()

/** Returns the object URL of a medium that an open lesson gets. It may be replaced before anything else has found it there. */
export function createMediumUrl(medium: Blob) {
  const url = URL.createObjectURL(medium)
  knownMedia.add(url)
  return url
}

/** Revokes the object URLs of closed lessons, and of media that were replaced, except those that an open lesson still uses. */
export function releaseMedia(closed: readonly FileLesson[]) {
  if (!closed.length) return
  const used = urlsIn(lessons.value)
  for (const url of [...knownMedia, ...urlsIn(closed)]) {
    if (used.has(url)) continue
    URL.revokeObjectURL(url)
    knownMedia.delete(url)
  }
}

const maxDescribed = 5

/** Returns the words by which a user finds the media with the given object URLs. */
export function describeMedia(records: readonly object[], urls: readonly string[]) {
  if (!urls.length) return ''
  const places = records.flatMap((record) => [...objectUrlsIn(record)]).filter(({ url }) => urls.includes(url))
  // A picture and its preview have the same words.
  const described = [...new Set(places.map(describeMedium))]
  return described.slice(0, maxDescribed).join('、') + (described.length > maxDescribed ? `等${described.length}处` : '')
}
