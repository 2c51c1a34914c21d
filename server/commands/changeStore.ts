import { plainName } from '../../records/user'
import type { ServerContext } from '../db/context'
import { Store } from '../db/store'
import { openTables } from '../db/tables'
import { dataFolder as folder, existingStoreFile, exitWith, explainErrors } from './lifecycle'

/** Opens the data folder for one transaction, also while the server runs, and prints what it returns. */
export function changeStore(work: (context: ServerContext) => string) {
  explainErrors('没有改动')
  const store = new Store(existingStoreFile())
  try {
    const report = store.transaction(() => work({ store, tables: openTables(store), folder }))
    console.log(`数据目录：${folder}\n${report}`)
  } finally {
    store.close()
  }
}

/** Returns the account with a login name, or ends the command. Who gives a real name is told the login names that go with it. */
export function accountNamed(context: ServerContext, name: string) {
  const { users } = context.tables
  const [account] = users.where({ Username: plainName(name) })
  if (account) return account
  const namesakes = users.where({ Realname: name }).map(({ Username }) => Username)
  const hint = namesakes.length ? `${name}的用户名是 ${namesakes.join('、')}。` : ''
  return exitWith(`${folder} 里没有用户名为“${name}”的用户。${hint}`)
}
