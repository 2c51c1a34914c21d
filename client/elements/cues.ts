import type { Item0 } from '../../records/item0'

/** Part of a video's time, in whole seconds, during which another element of the page sounds and shows. */
export interface Cue {
  /** the element, '' while none is chosen */
  ID: number | ''
  Title: string
  T1: number | string
  T2: number | string
}

/** The cues of a video. A text that is no such list counts as none, as players take it. */
export function cuesOf({ Audioids }: Pick<Item0, 'Audioids'>): Cue[] {
  try {
    const cues: unknown = JSON.parse(Audioids)
    return Array.isArray(cues) ? cues : []
  } catch {
    return []
  }
}
