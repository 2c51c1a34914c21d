import { chiefAdminID } from '../../records/user'
import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'
import type { Account } from '../db/tables'

const quotas = ['Aipic', 'Aitoken', 'Yyhc', 'Yysb', 'Ocr'] as const

/**
 * Sets the quotas that a request names. Parents hand theirs to their students, and take them back. Forms always send
 * quotas along: from whoever may not set them they say nothing.
 */
export function setQuotas({ tables: { users } }: ServerContext, caller: Caller, account: Account, body: object) {
  const hands = account.Pid === caller.ID
  if (!hands && (account.Pid || caller.ID !== chiefAdminID)) return
  const sent = users.fields(body)
  const giver = users.get(caller.ID)!
  for (const quota of quotas) {
    const amount = sent[quota]
    if (amount === undefined) continue
    const left = giver[quota] - (amount - account[quota])
    if (!Number.isSafeInteger(amount) || amount < 0 || (hands && left < 0)) refuse('额度不足！')
    users.update(account.ID, { [quota]: amount })
    if (hands) users.update(giver.ID, { [quota]: left })
  }
}
