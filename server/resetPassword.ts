// `npm run reset-password` gives the administrator a new password, also while the server runs.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { chiefAdminID } from '../records/user'
import { hashPassword, randomPassword } from './accounts/password'
import { storeFileName } from './db/context'
import { Store } from './db/store'
import { openTables } from './db/tables'
import { signOutAll } from './http/credentials'
import { dataFolder as folder, exitWith } from './lifecycle'

const file = join(folder, storeFileName)
if (!existsSync(file)) exitWith(`${folder} 里没有数据。`)
const password = randomPassword()
const Password = await hashPassword(password)
const store = new Store(file)
const account = store.transaction(() => {
  const tables = openTables(store)
  tables.users.update(chiefAdminID, { Password })
  signOutAll({ store, tables, folder }, chiefAdminID)
  return tables.users.get(chiefAdminID) ?? exitWith('还没有管理员，请先运行 npm start。')
})
store.close()
console.log(`管理员：${account.Username}\n密码（只显示这一次）：${password}`)
