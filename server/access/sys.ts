// Permissions on the system table: folders of lessons and favourites, option lists and settings.
import { secretNodes } from '../../records/sys'
import { roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import { ownerOfFolder } from '../db/folderTrees'
import { type Caller, refuse } from '../http/endpoint'
import { actsFor } from './users'

/** Everybody reads option lists and settings, but only administrators read the keys of services. */
export function checkReadsValues(user: Caller, nodes: readonly number[]) {
  if (user.Role !== roles.administrator && nodes.some((node) => secretNodes.includes(node))) refuse('没有权限！')
}

/** A user's folders are read by those who act for him, the system's by everybody, and the whole table by administrators. */
export function mayReadFolder(context: ServerContext, user: Caller, folder: number) {
  const owner = ownerOfFolder(context, folder)
  return owner ? actsFor(context, user, owner) : folder >= 1 || user.Role === roles.administrator
}

export function checkReadsFolders(context: ServerContext, user: Caller, root: number) {
  if (!mayReadFolder(context, user, root)) refuse('没有权限！')
}

/** Administrators change the whole table, authors the folders in their own tree and their students'. */
export function checkEditsFolder(context: ServerContext, user: Caller, folder: number) {
  const owner = ownerOfFolder(context, folder)
  if (user.Role !== roles.administrator && !(owner && actsFor(context, user, owner))) refuse('没有权限！')
}
