import { signOut } from '../core/session'

/** Signs out and starts afresh: whoever sits down next finds nothing in memory or kept on the device. */
export async function exit() {
  await signOut()
  localStorage.clear()
  sessionStorage.clear()
  location.hash = '#/home'
  location.reload()
}
