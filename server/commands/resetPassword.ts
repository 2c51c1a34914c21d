// `npm run reset-password -- 用户名` gives a user a new password; without a name, the chief administrator.
import { chiefAdminID, closedAccount } from '../../records/user'
import { hashPassword, randomPassword } from '../accounts/password'
import { signOutAll } from '../http/credentials'
import { accountNamed, changeStore } from './changeStore'
import { exitWith } from './lifecycle'

const name = process.argv[2]
const password = randomPassword()
const Password = await hashPassword(password)
changeStore((context) => {
  const { users } = context.tables
  const account = name ? accountNamed(context, name) : (users.get(chiefAdminID) ?? exitWith('还没有管理员，请先运行 npm start。'))
  users.update(account.ID, { Password })
  signOutAll(context, account.ID)
  const closed = account.Valid ? '' : `\n${closedAccount}`
  return `用户名：${account.Username}（${account.Realname}）\n密码（只显示这一次）：${password}${closed}`
})
