import { signOut } from '../core/session'

/** Signs out, clears the storage and reloads, so that the next user of the device finds nothing of this one. */
export async function exit() {
  await signOut()
  localStorage.clear()
  sessionStorage.clear()
  location.hash = '#/home'
  location.reload()
}
