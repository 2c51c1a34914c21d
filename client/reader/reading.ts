import { markRaw, reactive } from 'vue'
import type { Item0 } from '../../records/item0'
import type { Lesson } from '../../records/lesson'
import type { Readresult } from '../../records/result'

/**
 * What all panes share of the lesson on screen. The lesson itself stays as it was loaded: what the child does is
 * kept beside it, so that nothing done while playing can reach the stored lesson.
 */
export const reading = reactive({
  lesson: null as Lesson | null,
  /** IDs of the elements of a page that is played in random order */
  shuffled: new Map<number, number[]>(),
  /** what answers changed in elements, by ID */
  changed: new Map<number, Partial<Item0>>(),
  /** which other elements an answer changed, so that they can be put back */
  responses: new Map<number, number[]>(),
  /** pages whose star is earned */
  getstars: [] as number[],
  /** writing on handwriting areas */
  result: [] as Readresult['result'],
  /** something was done since the last save */
  haveDraw: false,
})

/** Another lesson, or the same one for another reader: nothing done before counts. */
export function beginReading(lesson: Lesson | null) {
  reading.lesson = lesson && markRaw(lesson)
  reading.shuffled.clear()
  reading.changed.clear()
  reading.responses.clear()
  reading.getstars = []
  reading.result = []
  reading.haveDraw = false
}

/** An element as it stands now. */
export function live(element: Item0): Item0 {
  const changes = reading.changed.get(element.ID)
  return changes ? { ...element, ...changes } : element
}

export const change = (element: Pick<Item0, 'ID'>, fields: Partial<Item0>) =>
  void reading.changed.set(element.ID, { ...reading.changed.get(element.ID), ...fields })
