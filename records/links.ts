import type { Item0 } from './item0'

/*
 * An element links to other elements of its page in two fields: `Mid` lists those that make it appear, and `Audioids`
 * those that sound during its video.
 */
export type Links = Pick<Item0, 'Mid' | 'Audioids'>

/** Returns the IDs in a comma list. */
export const idsIn = (list: string) => list.split(',').map(Number).filter(Boolean)

/** A span of a video, in whole seconds, during which another element of the page sounds and shows. */
export interface Cue {
  /** the element, '' while none is chosen */
  ID: number | ''
  Title: string
  T1: number | string
  T2: number | string
}

/** Returns the cues of a video. A text that is not a JSON list counts as no cues. */
export function cuesOf({ Audioids }: Pick<Item0, 'Audioids'>): Cue[] {
  try {
    const cues: unknown = JSON.parse(Audioids)
    return Array.isArray(cues) ? cues.filter((cue) => cue && typeof cue === 'object') : []
  } catch {
    return []
  }
}

/** Returns an element's links with old IDs replaced by new ones, and without links to elements that are not on its page. */
export function relinked(element: Links, newIDs: ReadonlyMap<number, number>, isOnPage: (id: number) => boolean): Links {
  function resolve(oldID: number) {
    const id = newIDs.get(oldID) ?? oldID
    return isOnPage(id) ? id : 0
  }
  // A cue whose element has not been chosen yet keeps its empty ID.
  const cues = cuesOf(element).map((cue) => ({ ...cue, ID: cue.ID && resolve(Number(cue.ID)) }))
  return {
    Mid: idsIn(element.Mid).map(resolve).filter(Boolean).join(),
    Audioids: JSON.stringify(cues.filter(({ ID }) => ID !== 0)),
  }
}

/** Returns a static element's `Mid` with or without the element `triggerID` among those that make it appear. */
export function withTrigger(Mid: string, triggerID: number, isLinked: boolean) {
  const others = [...new Set(idsIn(Mid))].filter((id) => id !== triggerID)
  return (isLinked ? [...others, triggerID] : others).join()
}
