import { orderNumber } from '../../../records/prices'
import type { Timbre } from '../../../records/speech'
import { common } from '../../core/common'
import { loadListPrice, purchase } from '../../payments/purchase'

/** Buys a voice with its first year of upkeep, or a further year for one that has been paid for. */
export async function payTimbre({ ID, Speakerid }: Timbre) {
  const base = await loadListPrice('timbre')
  const upkeep = base === undefined ? undefined : await loadListPrice('timbreyear')
  if (base === undefined || upkeep === undefined) return
  const order = {
    userid: common.userID,
    out_trade_no: orderNumber(new Date(), common.userID, Speakerid ? 'timbreyear' : 'timbre', [ID]),
    total_amount: Speakerid ? upkeep : base + upkeep,
    subject: Speakerid ? '音色续费' : '购买音色',
    body: String(ID),
    returnurl: '#/timbremgmt',
  }
  await purchase(
    order,
    Speakerid
      ? `音色1年的维护费${upkeep}元。`
      : `音色基础费用${base}元，加1年的维护费${upkeep}元，合计金额：${base + upkeep}元。`,
  )
}
