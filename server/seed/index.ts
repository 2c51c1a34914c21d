import { randomBytes } from 'node:crypto'
import { chiefAdminID } from '../../records/user'
import type { ServerContext } from '../db/context'
import { hashed } from '../accounts/password'
import { newAccount } from '../accounts/users'
import { autrees, pictrees } from './folders'
import { firstLessons } from './lessons'
import { syss } from './sys'

/**
 * Fills an empty store: the system table, the media library, a lesson of each type, and the administrator. Answers his
 * password, which is stored nowhere else; nothing at any later start. It is all one transaction, so a first start that
 * broke off begins anew.
 */
export async function firstStart(context: ServerContext): Promise<string | undefined> {
  const { store, tables } = context
  if (tables.users.get(chiefAdminID)) return undefined
  const password = randomBytes(9).toString('base64url')
  store.db.exec('BEGIN IMMEDIATE')
  try {
    newAccount(
      context,
      { username: 'admin', realname: '管理员' },
      { ID: chiefAdminID, Role: 1, Password: await hashed(password) },
    )
    for (const row of syss) tables.syss.insert(row)
    for (const row of pictrees) tables.pictrees.insert(row)
    for (const row of autrees) tables.autrees.insert(row)
    await firstLessons(context, { ID: chiefAdminID, Role: 1, device: 0 })
    store.db.exec('COMMIT')
  } catch (error) {
    store.db.exec('ROLLBACK')
    throw error
  }
  return password
}
