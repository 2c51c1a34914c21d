// `npm run administrator -- 用户名` makes an author an administrator, or takes that back.
import { chiefAdminID, roles } from '../../records/user'
import { signOutAll } from '../http/credentials'
import { accountNamed, changeStore } from './changeStore'
import { exitWith } from './lifecycle'

const name = process.argv[2] || exitWith('请写上用户名：npm run administrator -- 用户名')
changeStore((context) => {
  const account = accountNamed(context, name)
  if (account.ID === chiefAdminID) return exitWith('首席管理员一直是管理员。')
  if (account.Role === roles.student) return exitWith('学生不能成为管理员。')
  const becomes = account.Role !== roles.administrator
  context.tables.users.update(account.ID, { Role: becomes ? roles.administrator : roles.author })
  // He finds the screens of his new role when he signs in again.
  signOutAll(context, account.ID)
  return `${account.Realname}（${account.Username}）${becomes ? '现在是管理员了' : '不再是管理员'}，请重新登录。`
})
