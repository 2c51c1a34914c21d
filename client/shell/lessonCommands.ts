import { feeKinds } from '../../records/lesson'
import { playRoute } from '../play/playRoute'
import { common } from '../core/common'
import { sourceOnScreen } from '../core/lessonSource'
import { activePane, stopPanes } from '../core/rootWindow'
import { ask, notifyError, notifySuccess } from '../kit/messages'
import { copyText } from '../core/device/copyText'
import type { Opener } from '../play/backRoutes'

/** Leaves the lesson for wherever it was opened from; a film ends with it. */
export function back() {
  common.filmlist = ''
  stopPanes()
  activePane()?.back?.()
}

export const sethand = () => (common.hand = common.hand ? 0 : 1)

/** Copies the address under which anybody who may play the lesson can open it. */
export async function sharelesson() {
  const lesson = activePane()?.pvData
  if (!lesson) return
  if (sourceOnScreen().isFile) return notifyError('离线课程不能通过链接访问！')
  const isPublic = lesson.Feeid === feeKinds.public
  const warning = '这个课程不是公开课程，没有权限的用户无法打开链接，请确认是否要复制课程链接！'
  if (!isPublic && (await ask(warning)) !== 'yes') return
  const link = `${common.serverUrl}/#${playRoute(lesson, { from: 'homelesson' satisfies Opener })}`
  if ((await ask(`将要复制链接 "${link}" 到裁剪板，请确认！`)) !== 'yes') return
  if (await copyText(link)) notifySuccess('已经将课程链接复制到裁剪板！')
  else notifyError('复制链接失败！')
}
