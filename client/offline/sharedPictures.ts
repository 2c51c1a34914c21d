import { withChildren } from '../../records/copies'
import { pictureSlots } from '../../records/lessonFile'
import { inTimeSlices } from '../core/timeSlices'
import { findEqualMedia } from './equalMedia'

/*
 * A background that thirty pages share would be in a lesson file thirty times. So a picture is embedded in one place, and the
 * others have the ID of that one; see `SharedPictures`. While the lesson is open each place has the picture.
 */

type Fields = Record<string, unknown>
type Tree = { itemvs: readonly Tree[] }

/** Returns the records of a tree in the order in which other programs look for pictures: they skip those of the lesson itself. */
const recordsOf = (tree: Tree) => [...withChildren(tree.itemvs as never[]), tree] as unknown as Fields[]

/** A filled picture slot. */
interface Place {
  record: Fields
  slot: (typeof pictureSlots)[number]
  picture: string
  preview: string
}

async function placesIn(tree: Tree) {
  const places: Place[] = []
  for await (const record of inTimeSlices(recordsOf(tree)))
    for (const slot of pictureSlots) {
      const [picture, preview] = [record[slot.content], record[slot.preview]].map((content) => String(content ?? ''))
      if (picture && record[slot.id]) places.push({ record, slot, picture: picture!, preview: preview! })
    }
  return places
}

/** Returns what a lesson file holds of the records in these lessons or items: each picture once. Other records are not in it. */
export async function withoutRepetitions(trees: readonly Tree[]): Promise<ReadonlyMap<object, Fields>> {
  const placesByTree = await Promise.all(trees.map(placesIn))
  const equal = await findEqualMedia(placesByTree.flat().flatMap(({ picture, preview }) => [picture, preview]))
  const firstOf = (medium: string) => equal.get(medium) ?? medium
  const sharing = placesByTree.map(() => new Map<string, Place[]>())
  for (const [i, places] of placesByTree.entries())
    for await (const place of inTimeSlices(places)) {
      const picture = firstOf(place.picture)
      if (!sharing[i]!.get(picture)?.push(place)) sharing[i]!.set(picture, [place])
    }

  const stored = new Map<object, Fields>()
  const storedOf = (record: Fields) => stored.get(record) ?? stored.set(record, { ...record }).get(record)!
  for (const places of sharing.flatMap((pictures) => [...pictures.values()])) {
    if (places.length === 1) continue
    const holder = places.find(({ record, slot }) => !record[slot.link]) ?? places[0]!
    const id = Number(holder.record[holder.slot.id])
    for await (const place of inTimeSlices(places.filter((one) => one !== holder))) {
      const [fields, { slot }] = [storedOf(place.record), place]
      fields[slot.content] = ''
      if (firstOf(place.preview) === firstOf(holder.preview)) fields[slot.preview] = ''
      const isReference = fields[slot.link] && !holder.record[holder.slot.link]
      fields[slot.link] = isReference ? id : -id
    }
  }
  return stored
}
