import { type Item, isPlacedPage } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { mediaKinds } from '../../../records/media'

/** A stretch of a video, in seconds, in which a static element of the page speaks. */
export interface Cue {
  ID: number
  T1: number
  T2: number
}

/** Returns the cues of a video element, sorted by start. Malformed JSON counts as no cues. */
export function cuesOf({ Pictype, Audioids }: Pick<Item0, 'Pictype' | 'Audioids'>): Cue[] {
  if (Pictype !== mediaKinds.video) return []
  try {
    const cues: unknown = JSON.parse(Audioids || '[]')
    if (!Array.isArray(cues)) return []
    return cues
      .map(({ ID, T1, T2 }) => ({ ID: Number(ID), T1: Number(T1) || 0, T2: Number(T2) || 0 }))
      .toSorted((a, b) => a.T1 - b.T1)
  } catch {
    return []
  }
}

/** Returns the page's first video that has cues. */
export const cueVideoOf = (page: Item) =>
  isPlacedPage(page.Type) ? page.itemvstatics?.find((element) => cuesOf(element).length > 0) : undefined

/** Returns the cue at a time. Of overlapping cues the one that started last wins. */
export const cueAt = (cues: readonly Cue[], time: number) => cues.findLast(({ T1, T2 }) => T1 <= time && time <= T2)
