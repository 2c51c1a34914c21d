import type { User } from '../../records/user'
import { testtoken } from './api/connection'
import { expiry } from './api/send'
import { getUserList, logout } from './api/user'
import { common, guestState } from './common'

/** Copies the name and the last sign-in time of an account into the shared state. */
function applyAccount(user: User) {
  Object.assign(common, { realName: user.Realname, userName: user.Username, Olright: user.Olright ?? '' })
}

/** Makes the user of a sign-in reply the current one, and clears all state of the previous user. */
export function signIn(user: User) {
  Object.assign(common, guestState, { userID: user.ID, role: user.Role, token: user.Token })
  applyAccount(user)
  signInState.isConfirmed = true
}

/** The dialog that asks for the password is plugged in here. */
export const signInState = { isConfirmed: false, askPassword: async () => false }

/**
 * A session may end while its person works. Only a session that the server has confirmed since the page was loaded is
 * continued: who comes to a tablet in the morning may be somebody else.
 */
expiry.signInAgain = async () =>
  signInState.isConfirmed && !!common.userName && (takeNewerSignIn() || (await signInState.askPassword()))

/** Takes over the sign-in of another tab, if it is the same person's. */
export function takeNewerSignIn(): boolean {
  const token = localStorage.getItem('Token')
  if (!token || token === common.token || Number(localStorage.getItem('ID')) !== common.userID) return false
  common.token = token
  return true
}

/** Signs out on this device even if the request to the server fails. */
export async function signOut() {
  if (common.token) await Promise.allSettled([logout()])
  Object.assign(common, guestState)
}

/** Reads the signed-in user's account again and returns it. */
export async function loadUser() {
  const id = common.userID
  const [user] = id ? await getUserList({ id }, true, false) : []
  // Somebody else may have signed in meanwhile.
  if (user && common.userID === id) applyAccount(user)
  return user
}

/** Resumes the session stored on the device, if the server still accepts its token. */
export async function resumeSession() {
  if (common.userID && !(await testtoken())) Object.assign(common, guestState)
  signInState.isConfirmed = !!common.userID
  await loadUser()
}
