// Permissions on accounts.
import { chiefAdminID, roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'
import { Guesses } from '../http/guesses'

/** Returns whether the caller may act for an account: his own, one of his students', or any if he is an administrator. */
export const actsFor = ({ tables }: ServerContext, caller: Caller, userid: number): boolean =>
  caller.ID !== 0 && (caller.Role === roles.administrator || caller.ID === userid || tables.users.get(userid)?.Pid === caller.ID)

const lookups = new WeakMap<ServerContext, Guesses>()

/**
 * Returns the count of those who guess login names. Every endpoint that tells whether a name exists, or whose it is, tries through
 * it, so that none is a way around the others. A teacher types the names of a whole class, whose pupils may have no accounts yet.
 */
export function nameLookups(context: ServerContext): Guesses {
  const known = lookups.get(context) ?? new Guesses(100)
  lookups.set(context, known)
  return known
}

/** Nobody else changes the chief administrator's account: with his name and password any other could become him. */
export function checkChangesAccount(context: ServerContext, caller: Caller, userid: number) {
  if (!actsFor(context, caller, userid)) refuse('没有权限！')
  if (userid === chiefAdminID && caller.ID !== chiefAdminID) refuse('首席管理员的账号只有他自己能改！')
}
