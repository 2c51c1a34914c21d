import { sysNodes } from '../../records/sys'
import { sysOptions } from '../kit/sysOptions'
import type { ShownLesson } from './shelf'

/** A tab for each fee kind that some of the lessons have. Free ones need none. */
export const feeTabs = (lessons: readonly ShownLesson[]) =>
  sysOptions(sysNodes.feeKinds)
    .filter(({ value }) => value && lessons.some(({ lesson }) => lesson?.Feeid === value))
    .map(({ Title, value }) => ({ Title: `${Title}课程`, value: Title, Feeid: value }))
