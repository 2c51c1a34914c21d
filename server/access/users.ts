// Permissions on accounts.
import { roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import type { Caller } from '../http/endpoint'

/** Returns whether the caller may act for an account: his own, one of his students', or any if he is an administrator. */
export const actsFor = ({ tables }: ServerContext, caller: Caller, userid: number): boolean =>
  caller.ID !== 0 && (caller.Role === roles.administrator || caller.ID === userid || tables.users.get(userid)?.Pid === caller.ID)
