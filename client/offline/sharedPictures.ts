import { withChildren } from '../../records/copies'
import { type FileLesson, itemFiles, lessonFiles, linkRepeatedPictures } from '../../records/lessonFile'
import { inTimeSlices } from '../core/timeSlices'
import { findEqualMedia } from './equalMedia'
import { isOnServer } from './replies'

/*
 * A background that thirty pages share would be in a lesson file thirty times. So a picture is embedded in one place, and the
 * others name its file. While the lesson is open each place has the picture.
 */

type Fields = Record<string, unknown>
type Tree = { itemvs: readonly Tree[] }

const pictureFiles = Object.entries({ ...itemFiles, ...lessonFiles }).flatMap(([name, content]) => {
  const slot = /^Picfilename(\d*)/.exec(name)?.[1]
  const isPreview = name.endsWith('_0')
  return slot === undefined ? [] : [{ name, content, isPreview, id: `Picid${slot}`, link: `Piclinkid${slot}` }]
})

/** Returns the records of a tree in the order in which other programs look for pictures: they skip those of the lesson itself. */
const recordsOf = (tree: Tree) => [...withChildren(tree.itemvs as never[]), tree] as unknown as Fields[]

/** Gives each place of a newly opened lesson its picture. */
export async function fillReferences(lesson: FileLesson) {
  const embedded = new Map<unknown, unknown>()
  const records = recordsOf(lesson)
  for await (const record of inTimeSlices(records))
    for (const { name, content } of pictureFiles) if (record[content]) embedded.set(record[name], record[content])
  for await (const record of inTimeSlices(records))
    for (const { name, content } of pictureFiles)
      if (!record[content] && isOnServer(record[name])) record[content] = embedded.get(record[name]) ?? ''
  return lesson
}

/** A filled field for a picture or its preview. */
interface Place {
  record: Fields
  name: string
  id: string
  link: string
  content: string
  isPreview: boolean
  picture: string
}

async function placesIn(tree: Tree) {
  const places: Place[] = []
  for await (const record of inTimeSlices(recordsOf(tree)))
    for (const file of pictureFiles)
      if (record[file.content] && record[file.id]) places.push({ record, ...file, picture: String(record[file.content]) })
  return places
}

/** Returns a name for a file that had none of its own. */
function newName(name: unknown) {
  const digits = Array.from(crypto.getRandomValues(new Uint8Array(12)), (byte) => byte.toString(16).padStart(2, '0'))
  return digits.join('') + /\.\w+$|$/.exec(String(name))![0]
}

/** Returns what a lesson file holds of the records in these lessons or items: each picture once. Other records are not in it. */
export async function withoutRepetitions(trees: readonly Tree[]): Promise<ReadonlyMap<object, Fields>> {
  const placesByTree = await Promise.all(trees.map(placesIn))
  const equal = await findEqualMedia(placesByTree.flat().map(({ picture }) => picture))
  /** The picture that a name stands for. Other programs may give one name to several, which then stands for none. */
  const named = new Map<unknown, string>()
  /** Servers make previews themselves and skip those of a file, so no picture may be embedded as one only. */
  const sharing = placesByTree.map(() => ({ pictures: new Map<string, Place[]>(), previews: new Map<string, Place[]>() }))
  for (const [i, places] of placesByTree.entries())
    for await (const place of inTimeSlices(places)) {
      const [name, picture] = [place.record[place.name], equal.get(place.picture) ?? place.picture]
      named.set(name, (named.get(name) ?? picture) === picture ? picture : '')
      const alike = sharing[i]![place.isPreview ? 'previews' : 'pictures']
      if (!alike.get(picture)?.push(place)) alike.set(picture, [place])
    }

  const stored = new Map<object, Fields>()
  const storedOf = (record: Fields) => stored.get(record) ?? stored.set(record, { ...record }).get(record)!
  for (const [picture, places] of sharing.flatMap(({ pictures, previews }) => [...pictures, ...previews])) {
    if (places.length === 1) continue
    const holder = places.find(({ record, link }) => !record[link]) ?? places[0]!
    const ownName = holder.record[holder.name]
    const name = isOnServer(ownName) && named.get(ownName) === picture ? ownName : newName(ownName)
    for await (const place of inTimeSlices(places)) {
      const fields = storedOf(place.record)
      fields[place.name] = name
      if (place === holder) continue
      fields[place.content] = ''
      if (!place.isPreview && fields[place.link] && !holder.record[holder.link]) fields[place.link] = holder.record[holder.id]
    }
  }
  for (const fields of stored.values()) linkRepeatedPictures(fields)
  return stored
}
