import type { User } from '../../records/user'
import { testtoken } from './api/connection'
import { getUserList, logout } from './api/user'
import { common, nobody } from './common'

/** Takes over what an account says about its user. */
function show(user: User) {
  Object.assign(common, {
    realName: user.Realname,
    Olright: user.Olright ?? '',
    aipic: user.Aipic,
    aitoken: user.Aitoken,
    yyhc: user.Yyhc,
    yysb: user.Yysb,
    ocr: user.Ocr,
  })
}

/** The answer to a sign-in becomes the signed-in user. Nothing of whoever was signed in before stays. */
export function signIn(user: User) {
  Object.assign(common, nobody, { userID: user.ID, role: user.Role, token: user.Token })
  show(user)
}

/** Also where the server can't be told. */
export async function signOut() {
  if (common.token) await Promise.allSettled([logout()])
  Object.assign(common, nobody)
}

/** Reads the signed-in user's account again: name and what is left of the quotas. */
export async function loadUser() {
  const id = common.userID
  const [user] = id ? await getUserList({ id }, true, false) : []
  // Somebody else may have signed in meanwhile.
  if (user && common.userID === id) show(user)
}

/** Goes on with the sign-in that the device has kept, if the server still knows it. */
export async function resume() {
  if (common.userID && !(await testtoken())) Object.assign(common, nobody)
  await loadUser()
}
