// Permissions on cloned voices and their samples.
import { roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'
import { int } from '../http/values'

export const ownsTimbre = (user: Caller, { Userid }: { Userid: number }) =>
  user.Role === roles.administrator || Userid === user.ID

/** Returns a cloned voice for its owner or an administrator, and refuses everybody else. */
export function timbreOrRefuse({ tables }: ServerContext, user: Caller, id: unknown) {
  const timbre = tables.timbres.get(int(id))
  return timbre && ownsTimbre(user, timbre) ? timbre : refuse('没有找到这个音色！')
}
