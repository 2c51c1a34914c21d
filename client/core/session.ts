import type { User } from '../../records/user'
import { list } from './api/http'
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

export function signOut() {
  Object.assign(common, nobody)
}

/** Reads the signed-in user's account again: name and what is left of the quotas. */
export async function loadUser() {
  const id = common.userID
  if (!id) return
  const [user] = await list<User>('user/getusers', { id }, { searchChildren: true, showTree: false })
  // Somebody else may have signed in meanwhile.
  if (user && common.userID === id) show(user)
}
