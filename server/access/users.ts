import type { ServerContext } from '../db/context'
import type { Caller } from '../http/endpoint'

/** Whether somebody may act for an account: his own, a student's of his, or as an administrator anybody's. */
export const actsFor = ({ tables }: ServerContext, caller: Caller, userid: number): boolean =>
  caller.ID !== 0 && (caller.Role === 1 || caller.ID === userid || tables.users.get(userid)?.Pid === caller.ID)
