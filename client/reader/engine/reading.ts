import { markRaw, reactive, watch } from 'vue'
import type { Item0 } from '../../../records/item0'
import type { Lesson } from '../../../records/lesson'
import type { Readresult } from '../../../records/result'
import { common } from '../../core/common'

const untouched = () => ({
  /** IDs of the elements of a page that is played in random order */
  shuffled: new Map<number, number[]>(),
  /** what answers changed in elements, by ID */
  changed: new Map<number, Partial<Item0>>(),
  /** which other elements an answer changed, so that they can be put back */
  responses: new Map<number, number[]>(),
  /** elements that an answer took away */
  gone: new Set<number>(),
  /** pages whose star is earned */
  getstars: [] as number[],
  /** writing on handwriting areas */
  result: [] as Readresult['result'],
  /** a drawing for each page, '' for none */
  handpic: [] as Readresult['handpic'],
  /** how far the content is moved, as fractions of the page */
  positionLeft: 0,
  positionTop: 0,
  /** something was done since the last save */
  haveDraw: false,
})

/**
 * What all panes share of the lesson on screen. The lesson itself stays as it was loaded: what the child does is
 * kept beside it, so that nothing done while playing can reach the stored lesson.
 */
export const reading = reactive({ lesson: null as Lesson | null, ...untouched() })

/** Another lesson, or none: nothing done before counts. */
export function beginReading(lesson: Lesson | null) {
  Object.assign(reading, untouched(), { lesson: lesson && markRaw(lesson) })
}

/** An element as it stands now. */
export function live(element: Item0): Item0 {
  const changes = reading.changed.get(element.ID)
  return changes ? { ...element, ...changes } : element
}

export const change = (element: Pick<Item0, 'ID'>, fields: Partial<Item0>) =>
  void reading.changed.set(element.ID, { ...reading.changed.get(element.ID), ...fields })

/** All pause marks of the lesson are switched together, whatever single ones were switched to. */
watch(
  () => common.breaker,
  (on) => {
    const [from, to] = on ? [5, 4] : [4, 5]
    for (const element of (reading.lesson?.itemvs ?? []).flatMap(({ itemvs = [] }) => itemvs))
      if (live(element).Correct === from) change(element, { Correct: to })
  },
)
