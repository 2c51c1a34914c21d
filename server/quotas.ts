import { chiefAdminID } from '../records/user'
import type { House } from './house'
import { type Asker, refuse } from './endpoint'
import type { Account } from './tables'

const quotas = ['Aipic', 'Aitoken', 'Yyhc', 'Yysb', 'Ocr'] as const

/**
 * Sets the quotas that a request names. Parents hand theirs to their students, and take them back. Forms always send
 * quotas along: from whoever may not set them they say nothing.
 */
export function setQuotas({ tables: { users } }: House, asker: Asker, account: Account, body: object) {
  const hands = account.Pid === asker.ID
  if (!hands && (account.Pid || asker.ID !== chiefAdminID)) return
  const sent = users.fields(body)
  const giver = users.get(asker.ID)!
  for (const quota of quotas) {
    const amount = sent[quota]
    if (amount === undefined) continue
    const left = giver[quota] - (amount - account[quota])
    if (!Number.isSafeInteger(amount) || amount < 0 || (hands && left < 0)) refuse('额度不足！')
    users.update(account.ID, { [quota]: amount })
    if (hands) users.update(giver.ID, { [quota]: left })
  }
}
