import { sysNodes } from '../../records/sys'
import { common } from '../core/common'
import { sysOptions } from '../kit/sysOptions'
import type { CatalogueLesson } from './catalogueLessons'

/** A tab for each fee kind that some of the lessons have. Free ones need none. */
export const feeTabs = (lessons: readonly CatalogueLesson[]) =>
  sysOptions(sysNodes.feeKinds)
    .filter(({ value }) => value && lessons.some(({ lesson }) => lesson?.Feeid === value))
    .map(({ Title, value }) => ({ Title: `${Title}课程`, value: Title, Feeid: value }))

/**
 * Whether somebody may play a lesson, as far as its record tells: guests play public ones, members free ones too. What
 * stands in a folder of his own has been given to him. The server has the last word.
 */
export function isOpen({ lesson }: CatalogueLesson): boolean {
  if (!lesson || common.role === 1 || (common.role && lesson.Cid === common.userID)) return true
  return lesson.Feeid === 1 || (common.role > 0 && lesson.Feeid === 0)
}
