import { keepHandedOver } from '../core/device/handedOver'
import { haveLessonFiles } from '../core/lessonSource'
import { loadCode } from '../core/loadCode'
import { signOut } from '../core/session'
import { dropWork, mayLeave } from '../core/unsaved'

/** A server that doesn't answer holds up signing out for this long. */
const maxWaitMs = 3000

/**
 * Signs out, clears the storage and reloads, so that the next user of the device finds nothing of this one. Open lesson files
 * wait for their owner.
 */
export async function exit() {
  if (!(await mayLeave('session'))) return
  if (haveLessonFiles() && !(await (await loadCode(() => import('../offline/leftOpen'))).leaveLessons())) return
  dropWork()
  await Promise.race([signOut(), new Promise((resolve) => setTimeout(resolve, maxWaitMs))])
  localStorage.clear()
  sessionStorage.clear()
  // Files that came from outside lie open on the device, so they are nobody's secret.
  keepHandedOver()
  location.hash = '#/home'
  location.reload()
}
