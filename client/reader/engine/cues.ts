import { type Item, isPlacedPage } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { cuesOf } from '../../../records/links'
import { mediaKinds } from '../../../records/media'

/** A cue as it is played: all numbers, with the start and the end in seconds. */
export type PlayedCue = Record<'ID' | 'T1' | 'T2', number>

/** Returns the cues of an element that shows a video, sorted by start. */
export function playedCues(element: Pick<Item0, 'Pictype' | 'Audioids'>): PlayedCue[] {
  if (element.Pictype !== mediaKinds.video) return []
  return cuesOf(element)
    .map(({ ID, T1, T2 }) => ({ ID: Number(ID), T1: Number(T1) || 0, T2: Number(T2) || 0 }))
    .toSorted((a, b) => a.T1 - b.T1)
}

/** Returns the page's first video that has cues. */
export const cueVideoOf = (page: Item) =>
  isPlacedPage(page.Type) ? page.itemvstatics?.find((element) => playedCues(element).length > 0) : undefined

/** Returns the cue at a time. Of overlapping cues the one that started last wins. */
export const cueAt = (cues: readonly PlayedCue[], time: number) => cues.findLast(({ T1, T2 }) => T1 <= time && time <= T2)
