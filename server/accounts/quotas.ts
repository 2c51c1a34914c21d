import { chiefAdminID, quotas } from '../../records/user'
import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'
import type { Account } from '../db/tables'

/**
 * Sets the quotas that a request names. A parent's changes to his student's quotas are taken from, or returned to, his own.
 * Forms always send quotas, so they are ignored when the caller may not set them.
 */
export function setQuotas({ tables: { users } }: ServerContext, caller: Caller, account: Account, body: object) {
  const isParent = account.Pid === caller.ID
  if (!isParent && (account.Pid || caller.ID !== chiefAdminID)) return
  const sent = users.changes(body, quotas)
  const giver = users.get(caller.ID)!
  for (const quota of quotas) {
    const amount = sent[quota]
    if (amount === undefined) continue
    const remaining = giver[quota] - (amount - account[quota])
    if (!Number.isSafeInteger(amount) || amount < 0 || (isParent && remaining < 0)) refuse('额度不足！', quota)
    users.update(account.ID, { [quota]: amount })
    if (isParent) users.update(giver.ID, { [quota]: remaining })
  }
}
