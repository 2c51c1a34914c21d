import { shallowRef } from 'vue'
import { type Sys, sysNodes } from '../../records/sys'
import { getValueSysList } from '../core/api/sys'
import type { ShownLesson } from './shelf'

const kinds = shallowRef<Sys[]>()

/** A tab for each fee kind that some of the lessons have. Free ones need none. */
export function feeTabs(lessons: readonly ShownLesson[]) {
  if (!kinds.value) {
    kinds.value = []
    void getValueSysList(sysNodes.feeKinds).then((rows) => (kinds.value = rows))
  }
  return kinds.value
    .filter(({ Vinteger }) => Vinteger && lessons.some(({ Feeid }) => Feeid === Vinteger))
    .map(({ Title, Vinteger }) => ({ Title: `${Title}课程`, value: Title, Feeid: Vinteger }))
}
