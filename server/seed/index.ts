import { randomBytes } from 'node:crypto'
import { chiefAdminID, roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import { hashPassword } from '../accounts/password'
import { createAccount } from '../accounts/users'
import { autrees, pictrees } from './folders'
import { seedLessons } from './lessons'
import { syss } from './sys'

/**
 * Seeds an empty store: the system table, the media library, a lesson of each type, and the administrator. Returns his
 * password, which is stored only as a hash; at later starts it returns undefined. It is one transaction, so an interrupted
 * first start begins anew.
 */
export async function firstStart(context: ServerContext): Promise<string | undefined> {
  const { store, tables } = context
  if (tables.users.get(chiefAdminID)) return undefined
  const password = randomBytes(9).toString('base64url')
  store.db.exec('BEGIN IMMEDIATE')
  try {
    createAccount(
      context,
      { username: 'admin', realname: '管理员' },
      { ID: chiefAdminID, Role: roles.administrator, Password: await hashPassword(password) },
    )
    for (const row of syss) tables.syss.insert(row)
    for (const row of pictrees) tables.pictrees.insert(row)
    for (const row of autrees) tables.autrees.insert(row)
    await seedLessons(context, { ID: chiefAdminID, Role: roles.administrator, device: 0 })
    store.db.exec('COMMIT')
  } catch (error) {
    store.db.exec('ROLLBACK')
    throw error
  }
  return password
}
