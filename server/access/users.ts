// Permissions on accounts.
import { plainName, roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import type { Caller } from '../http/endpoint'

/** Returns whether the caller may act for an account: his own, one of his students', or any if he is an administrator. */
export const actsFor = ({ tables }: ServerContext, caller: Caller, userid: number): boolean =>
  caller.ID !== 0 && (caller.Role === roles.administrator || caller.ID === userid || tables.users.get(userid)?.Pid === caller.ID)

/**
 * Returns the login name that is stored for a typed one. It is the plain one, unless an older store has two accounts whose names
 * differ only in blanks: the second one kept its name as it was.
 */
export const loginNameOf = ({ tables }: ServerContext, typed: string) =>
  tables.users.ids({ Username: typed }).length ? typed : plainName(typed)
