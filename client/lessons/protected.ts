import type { Lesson } from '../../records/lesson'
import { common } from '../core/common'
import { notifyError } from '../kit/messages'

type Guarded = Pick<Lesson, 'Title' | 'Protect' | 'Cid'>

/** Whether all lessons may be copied or taken away. Those that their authors protect are only theirs and the administrators'. */
export function mayTake(lessons: readonly Guarded[], act: '拷贝' | '下载'): boolean {
  const closed = lessons.filter(({ Protect, Cid }) => Protect && Cid !== common.userID && common.role !== 1)
  if (!closed.length) return true
  const titles = closed.map(({ Title }) => Title).join('、')
  notifyError(`你选择的课程中有${closed.length}门是不允许${act}课程：${titles}。请重新选择！`)
  return false
}
