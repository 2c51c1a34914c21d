import type { ServerContext } from '../db/context'
import { type Caller, refuse } from '../http/endpoint'

/** The quotas that outside services use up, with their names in messages. What runs on the server itself costs none. */
const quotaNames = { Aipic: '智能绘画', Yyhc: '语音合成', Yysb: '语音识别' }

/**
 * Runs `work` at the cost of `amount` units of the user's quota, and returns its result. The units are reserved first, so
 * that concurrent requests can't overdraw the quota, and are refunded if `work` throws: it should therefore include checking
 * and storing what the service returned. `used` counts the units of a result that may be smaller than requested.
 */
export async function spendQuota<T>(
  { store }: ServerContext,
  user: Pick<Caller, 'ID'>,
  quota: keyof typeof quotaNames,
  amount: number,
  work: () => Promise<T>,
  used: (result: T) => number = () => amount,
): Promise<T> {
  if (!Number.isSafeInteger(amount) || amount < 1) refuse('请求格式错误！')
  const add = store.db.prepare(`UPDATE user SET ${quota} = ${quota} + @units WHERE ID = @id AND ${quota} + @units >= 0`)
  if (!add.run({ id: user.ID, units: -amount }).changes) refuse(`${quotaNames[quota]}额度不足！`)
  let refund = amount
  try {
    const result = await work()
    refund -= used(result)
    return result
  } finally {
    if (refund > 0) add.run({ id: user.ID, units: refund })
  }
}
