import type { Lesson } from '../../records/lesson'
import { roles } from '../../records/user'
import { common } from '../core/common'
import { notifyError } from '../kit/messages'

type Protectable = Pick<Lesson, 'Title' | 'Protect' | 'Cid'>

/**
 * Returns whether the user may copy or download all the lessons, and shows an error if not. A protected lesson is open
 * only to its author and to administrators.
 */
export function checkCopyProtection(lessons: readonly Protectable[], action: '拷贝' | '下载'): boolean {
  const forbidden = lessons.filter(({ Protect, Cid }) => Protect && Cid !== common.userID && common.role !== roles.administrator)
  if (!forbidden.length) return true
  const titles = forbidden.map(({ Title }) => Title).join('、')
  notifyError(`你选择的课程中有${forbidden.length}门是不允许${action}课程：${titles}。请重新选择！`)
  return false
}
