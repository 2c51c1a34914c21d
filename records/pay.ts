import { displays } from './item0'
import { mediaKinds } from './media'
import type { OrderKind } from './prices'

/** A purchase: the right to a lesson, a scene or a cloned voice for a time. */
export const pay = {
  ID: 0,
  Userid: 0,
  Lessonid: 0,
  /** rights holder of the lesson */
  Ownerid: 0,
  Cartoonid: 0,
  Timbreid: 0,
  Cdate: null as string | null,
  /** valid from, and to */
  Fdate: null as string | null,
  Tdate: null as string | null,
}

/** The fields that lists of a buyer's lessons and scenes add; `Cid` is the lesson's author. */
export const payReplyFields = {
  Ltitle: '',
  /** see `lessonTypes` */
  Ltype: 0,
  Txtpic: displays.text as number,
  Pictypel: mediaKinds.none as number,
  Picfilenamel: '',
  Protect: 0,
  Cid: 0,
  Ctitle: '',
  Pictypec: mediaKinds.none as number,
  Picfilenamec: '',
}

export type Pay = typeof pay & typeof payReplyFields

/** The latest purchase of something that a buyer has now, with its title. */
export type OwnedGoods = Pick<Pay, 'ID' | 'Lessonid' | 'Timbreid' | 'Tdate'> & { Title: string }

export type GatewayName = 'wxpay' | 'alipay'

/** The shop's ID at Alipay, and the address to which its payment forms go. */
export interface AlipayShop {
  appId: string
  gateway: string
}

/** Which gateways the server is set up for, and whether it can train the voices that it would sell. */
export interface PaymentSetup {
  wxpay: boolean
  alipay?: AlipayShop
  sellsVoices: boolean
}

/** A replaced order has made way for another one, but a page that is still open may pay it until it expires. */
export const orderStates = { waiting: 0, paid: 1, failed: 2, replaced: 3 } as const
export type OrderState = (typeof orderStates)[keyof typeof orderStates]

/** An order as it was placed. Its purchases are recorded once the gateway has reported the payment. */
export const payorder = {
  ID: 0,
  Userid: 0,
  out_trade_no: '',
  /** 32 random characters: the order's number at WeChat Pay, which takes no longer one, and its name in the return address */
  reference: '',
  gateway: 'wxpay' as GatewayName,
  kind: 'lesson' as OrderKind,
  /** yuan */
  total_amount: 0,
  subject: '',
  /** comma list of what is bought */
  body: '',
  /** the route that the buyer came from, from "#/" on */
  returnurl: '',
  status: orderStates.waiting as OrderState,
  cdate: null as string | null,
}
export type PayOrder = typeof payorder

/** Payments as the gateways report them, under the gateways' own names. */
export const alipayTrade = {
  ID: 0,
  trade_no: '',
  out_trade_no: '',
  /** yuan */
  total_amount: 0,
  subject: '',
  body: '',
  buyer_id: '',
  trade_status: '',
  cdate: null as string | null,
  gmt_create: null as string | null,
}
export type AlipayTrade = typeof alipayTrade

export const wxpayTrade = {
  ID: 0,
  transaction_id: '',
  out_trade_no: '',
  /** fen, as the gateway counts it */
  total_fee: 0,
  subject: '',
  body: '',
  trade_state: '',
  cdate: null as string | null,
  time_end: null as string | null,
}
export type WxpayTrade = typeof wxpayTrade
