import { displays } from './item0'
import { mediaKinds } from './media'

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
  Txtpic: displays.text,
  Pictypel: mediaKinds.none,
  Picfilenamel: '',
  Protect: 0,
  Cid: 0,
  Ctitle: '',
  Pictypec: mediaKinds.none,
  Picfilenamec: '',
}

export type Pay = typeof pay & typeof payReplyFields

/** An order as it was placed. Its purchases are recorded once the gateway has reported the payment. */
export const payorder = {
  ID: 0,
  Userid: 0,
  out_trade_no: '',
  /** yuan */
  total_amount: 0,
  subject: '',
  /** comma list of what is bought */
  body: '',
  /** 0 waiting, 1 paid, 2 failed */
  status: 0,
  cdate: null as string | null,
}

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
  /** as the gateway counts it */
  total_fee: 0,
  subject: '',
  body: '',
  trade_state: '',
  cdate: null as string | null,
  time_end: null as string | null,
}
export type WxpayTrade = typeof wxpayTrade
