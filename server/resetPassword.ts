// `npm run reset-password` gives the chief administrator a new password.
import { chiefAdminID } from '../records/user'
import { hashPassword, randomPassword } from './accounts/password'
import { signOutAll } from './http/credentials'
import { exitWith } from './lifecycle'
import { changeStore } from './maintenance'

const password = randomPassword()
/**
 * Hashing is asynchronous, so it is finished before the synchronous callback of `changeStore`
 * begins. The store receives the hash; the plain password is only printed at the end, once the
 * change has gone through.
 */
const Password = await hashPassword(password)
const account = changeStore((context) => {
  const { users } = context.tables
  users.update(chiefAdminID, { Password })
  signOutAll(context, chiefAdminID)
  return users.get(chiefAdminID) ?? exitWith('还没有管理员，请先运行 npm start。')
})
console.log(`管理员：${account.Username}\n密码（只显示这一次）：${password}`)
