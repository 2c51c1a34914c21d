/*
 * Lists who may call the payment endpoints and builds the rows that their queries ask for; callers
 * admitted to wxpay or alipay get as far as the refusal for a missing gateway, with which place
 * begins.
 */
import type { Fixture, Rights } from '../testing/rights'

const withoutGateway = () => ({ expectedRefusal: '没有设置这种支付方式，请联系管理员！' })

function order({ context, owner }: Fixture) {
  context.tables.payorders.insert({ Userid: owner.ID, out_trade_no: 'A1' })
  return { query: { out_trade_no: 'A1' } }
}

/**
 * ownedGoods returns a purchase only if its lesson exists and Tdate lies ahead, hence the lesson
 * row and the year 2999.
 */
function owned({ context, owner }: Fixture) {
  const Lessonid = context.tables.lessons.insert({ Title: '春' })
  context.tables.pays.insert({ Userid: owner.ID, Lessonid, Tdate: '2999-01-01' })
  return { query: { kind: 'lesson', ids: Lessonid } }
}

export default {
  //               guest student author administrator
  'pay/getsetup': ['no', 'all', 'all', 'all'],
  'pay/getowned': ['no', 'parent', 'own', 'own', owned],
  'pay/wxpay':    ['no', 'all', 'all', 'all', withoutGateway],
  'pay/alipay':   ['no', 'all', 'all', 'all', withoutGateway],
  'pay/status':   ['no', 'own', 'own', 'own', order],
} satisfies Rights
