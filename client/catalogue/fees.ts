import { feeKinds, isOpenTo } from '../../records/lesson'
import { sysNodes } from '../../records/sys'
import { roles } from '../../records/user'
import { mayOpenLesson } from '../core/api/lesson'
import { getOwned } from '../core/api/pay'
import { common, isAdministrator } from '../core/common'
import { sysOptions } from '../kit/sysOptions'
import type { CatalogueLesson } from './catalogueLessons'

/** Returns a tab for each fee kind that some of the lessons have. Free lessons get no tab. */
export const feeTabs = (lessons: readonly CatalogueLesson[]) =>
  sysOptions(sysNodes.feeKinds)
    .filter(({ value }) => value !== feeKinds.free && lessons.some(({ lesson }) => lesson?.Feeid === value))
    .map(({ Title, value }) => ({ Title: `${Title}课程`, value: Title, Feeid: Number(value) }))

/** Returns the lessons of one fee kind, or all of them if none is given. */
export const withFeeKind = (lessons: readonly CatalogueLesson[], feeKind?: number) =>
  lessons.filter(({ lesson }) => feeKind === undefined || lesson?.Feeid === feeKind)

/**
 * Returns whether the user may play a lesson, as far as its record tells: guests play public lessons, members also free
 * ones. A lesson without its record was assigned to him. The server makes the final check.
 */
export function isUnlocked({ lesson }: CatalogueLesson): boolean {
  if (!lesson || isAdministrator() || isOpenTo('everybody', lesson.Feeid)) return true
  return common.role !== roles.guest && (lesson.Cid === common.userID || isOpenTo('members', lesson.Feeid))
}

/**
 * Returns whether the user must sign in or pay before he plays a lesson. Only the server knows all that he bought or was given,
 * and only the gateway whether he has just paid.
 */
export async function isLocked(lesson: CatalogueLesson) {
  if (isUnlocked(lesson)) return false
  if (common.role === roles.guest) return true
  return !(await mayOpenLesson(lesson.ID)) && !(await getOwned('lesson', [lesson.ID])).length
}
