import type { Lesson } from '../../records/lesson'
import { common, isAdministrator } from '../core/common'
import { notifyError } from '../kit/messages'

type Protectable = Pick<Lesson, 'Title' | 'Protect' | 'Cid'>

/** Returns the error that names the protected ones among the lessons, if there are any. */
export function protectionError(lessons: readonly Protectable[], action: '拷贝' | '下载'): string | undefined {
  const titles = lessons.filter(({ Protect }) => Protect).map(({ Title }) => Title)
  return titles.length ? `你选择的课程中有${titles.length}门是不允许${action}课程：${titles.join('、')}。请重新选择！` : undefined
}

/**
 * Returns whether the user may copy or download all the lessons, and shows an error if not. A protected lesson is open
 * only to its author and to administrators.
 */
export function checkCopyProtection(lessons: readonly Protectable[], action: '拷贝' | '下载'): boolean {
  const foreign = lessons.filter(({ Cid }) => Cid !== common.userID && !isAdministrator())
  const error = protectionError(foreign, action)
  if (error) notifyError(error)
  return !error
}
