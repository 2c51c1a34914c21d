import { roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'

/** A board is changed by its owner and by administrators. One that does not exist is refused like a stranger's. */
export function checkOwnsWhiteboards({ tables }: ServerContext, user: Caller, ids: readonly number[]) {
  const owners = ids.map((id) => tables.whiteboards.get(id)?.Cid)
  if (!owners.every((owner) => owner && (owner === user.ID || user.Role === roles.administrator))) refuse('没有权限！')
}
