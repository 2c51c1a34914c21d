import type { Audio, Lessonaudio } from './media'

// The rules for copying pages and elements, which the server and opened lesson files share.

/** A sound that replaces a slot's own in one voice version. */
type Variant = Pick<Audio, 'Lessonaudioid'>

/** Returns a flat list in which every page or question is followed by its elements or answers. */
export const withChildren = <T extends { itemvs?: T[] }>(items: readonly T[]) =>
  items.flatMap((item) => [item, ...(item.itemvs ?? [])])

/** Returns the IDs of the voice versions in which the items or their children have sounds. */
export const usedVoiceIDs = <T extends { itemvs?: T[]; audios?: Variant[] }>(items: readonly T[]) =>
  new Set(withChildren(items).flatMap(({ audios = [] }) => audios.map(({ Lessonaudioid }) => Lessonaudioid)))

/**
 * Maps the ID of each voice version to that of its counterpart in the destination lesson: the version itself, else one with
 * the same title, else the one that `create` adds. Two versions of one lesson stay two, even if they have the same title.
 */
export function matchVoices(
  voices: readonly Lessonaudio[],
  destinationVoices: readonly Lessonaudio[],
  create: (voice: Lessonaudio) => number,
) {
  const counterparts = new Map<number, number>()
  const taken = new Set<string>()
  for (const voice of voices) {
    if (counterparts.has(voice.ID)) continue
    const keyOf = (id: number) => `${voice.Lessonid} ${id}`
    const free = destinationVoices.filter(({ ID }) => !taken.has(keyOf(ID)))
    const itself = free.find(({ ID, Lessonid }) => ID === voice.ID && Lessonid === voice.Lessonid)
    const id = (itself ?? free.find(({ Title }) => Title === voice.Title))?.ID ?? create(voice)
    counterparts.set(voice.ID, id)
    taken.add(keyOf(id))
  }
  return counterparts
}
