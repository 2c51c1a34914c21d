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
 * Maps the ID of each voice version to that of its counterpart in the destination lesson: the version itself, else one
 * with the same title, else the one that `create` adds.
 */
export function matchVoices(
  voices: readonly Lessonaudio[],
  destinationVoices: readonly Lessonaudio[],
  create: (voice: Lessonaudio) => number,
) {
  const counterpartOf = ({ ID, Title }: Lessonaudio) =>
    destinationVoices.find((other) => other.ID === ID) ?? destinationVoices.find((other) => other.Title === Title)
  return new Map(voices.map((voice) => [voice.ID, counterpartOf(voice)?.ID ?? create(voice)]))
}

/** Returns the variants that a copy gets, moved to the matching voice versions. Variants without a match are dropped. */
export const variantsForCopy = <V extends Variant>(variants: readonly V[], voiceIDs: ReadonlyMap<number, number>): V[] =>
  variants
    .filter(({ Lessonaudioid }) => voiceIDs.has(Lessonaudioid))
    .map((variant) => ({ ...variant, Lessonaudioid: voiceIDs.get(variant.Lessonaudioid)! }))
