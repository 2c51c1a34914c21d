import type { Item0 } from '../../records/item0'

/** A time range of a video, in whole seconds, during which another element of the page is played and shown. */
export interface Cue {
  /** the element, '' while none is chosen */
  ID: number | ''
  Title: string
  T1: number | string
  T2: number | string
}

/** Returns the cues of a video. Invalid JSON counts as no cues, as it does in the players. */
export function cuesOf({ Audioids }: Pick<Item0, 'Audioids'>): Cue[] {
  try {
    const cues: unknown = JSON.parse(Audioids)
    return Array.isArray(cues) ? cues : []
  } catch {
    return []
  }
}
