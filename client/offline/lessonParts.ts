import type { FileItem, FileLesson } from '../../records/lessonFile'
import { getLeft, type InParts, putPart } from '../core/leftStore'
import { inTimeSlices } from '../core/timeSlices'
import { objectUrlsIn } from './objectUrls'
import { areEqual, valuesIn } from './snapshots'

/*
 * An open lesson is stored on the device in parts: its own fields, its pages and their media. A book with thousands of spoken words
 * is too large for one record, and copying it whole would stop the browser for seconds.
 */

type Parts = InParts['parts'][number]

/** the parts that hold each lesson or page, and the values that it had */
let storedRecords = new WeakMap<object, { parts: Parts; values: readonly unknown[] }>()
/** the parts that hold each medium, by its object URL; in a stored record their IDs stand in its place */
const storedMedia = new Map<string, string>()

/** Has everything stored anew: parts are gone, since another page has taken this one for closed while it slept. */
export function forgetParts() {
  storedRecords = new WeakMap()
  storedMedia.clear()
}

/** Safari's private windows store no blobs. */
interface Piece {
  type: string
  content: ArrayBuffer
}
/** To store a film in one go would stop the browser for a moment. */
const pieceBytes = 2 ** 21

async function storeMedium(url: string) {
  const medium = await (await fetch(url)).blob()
  const { type } = medium
  const ids: string[] = []
  for (let at = 0; at < medium.size || !at; at += pieceBytes)
    ids.push(await putPart({ type, content: await medium.slice(at, at + pieceBytes).arrayBuffer() } satisfies Piece))
  storedMedia.set(url, ids.join())
  return ids.join()
}

/** Stores the `content` of a record, if it has changed. */
async function storeRecord(record: object, content = record): Promise<Parts> {
  const values = valuesIn(content)
  const stored = storedRecords.get(record)
  if (stored && areEqual(stored.values, values)) return stored.parts
  const copy = structuredClone(content)
  const media = new Set<string>()
  for (const { url, field, records } of objectUrlsIn(copy)) {
    const ids = storedMedia.get(url) ?? (await storeMedium(url))
    records.at(-1)![field] = ids
    for (const id of ids.split(',')) media.add(id)
  }
  const parts = [await putPart(copy), ...media]
  storedRecords.set(record, { parts, values })
  return parts
}

const ownFields = (lesson: FileLesson) => ({ ...lesson, itemvs: [] })

/** Stores what has changed in a lesson, and returns all of its parts. */
export async function storeLesson(lesson: FileLesson): Promise<Parts[]> {
  const parts = [await storeRecord(lesson, ownFields(lesson))]
  // A page may be deleted meanwhile.
  for await (const page of inTimeSlices([...lesson.itemvs])) parts.push(await storeRecord(page))
  return parts
}

/** Opens a stored lesson. `isWhole` tells whether all of its parts are there. */
export async function openLesson([own, ...pages]: readonly Parts[]) {
  let isWhole = true
  const urls = new Map<string, string>()

  async function openMedium(ids: string) {
    const pieces: Piece[] = []
    for (const id of ids.split(',')) {
      const piece = await getLeft<Piece>(id)
      if (!piece) return ''
      pieces.push(piece)
    }
    const content = pieces.map((piece) => piece.content)
    const url = URL.createObjectURL(new Blob(content, { type: pieces[0]!.type }))
    storedMedia.set(url, ids)
    return url
  }

  async function openRecord<Content extends object>(parts: Parts) {
    const record = await getLeft<Content>(parts[0]!)
    isWhole &&= !!record
    for (const { url: ids, field, records } of objectUrlsIn(record ?? {})) {
      if (!urls.has(ids)) urls.set(ids, await openMedium(ids))
      records.at(-1)![field] = urls.get(ids)
      isWhole &&= !!urls.get(ids)
    }
    if (record && isWhole) storedRecords.set(record, { parts, values: valuesIn(record) })
    return record
  }

  const lesson = await openRecord<FileLesson>(own!)
  for (const parts of pages) {
    const page = await openRecord<FileItem>(parts)
    if (page) lesson?.itemvs.push(page)
  }
  return { lesson, isWhole }
}
