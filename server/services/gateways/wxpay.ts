import { readFileSync } from 'node:fs'
import { orderStates } from '../../../records/pay'
import { beijingTime, expiryOf, type Gateway, gatewayTimeoutMs, requiredSettings, toFen, type TradeReport } from './gateway'

interface Transaction {
  appid: string
  mchid: string
  out_trade_no: string
  /** the order's own number, as it was sent with the order */
  attach?: string
  trade_state: string
  transaction_id?: string
  success_time?: string
  payer?: { openid?: string }
  amount?: { total?: number }
}

const states: Record<string, TradeReport['state']> = {
  SUCCESS: orderStates.paid,
  NOTPAY: orderStates.waiting,
  USERPAYING: orderStates.waiting,
}

/** The gateway signs each repetition of a notice anew, so an older signature is a replay. */
const maxNoticeAgeSeconds = 300

/** Returns the gateway WeChat Pay, or undefined if it isn't set up. Its library is loaded at the first use. */
export function wxpay(): Gateway | undefined {
  const settings = requiredSettings(
    'WXPAY_APP_ID',
    'WXPAY_MCH_ID',
    'WXPAY_SERIAL',
    'WXPAY_PRIVATE_KEY_FILE',
    'WXPAY_PUBLIC_KEY_ID',
    'WXPAY_PUBLIC_KEY_FILE',
    'WXPAY_API_V3_KEY',
  )
  if (!settings) return undefined
  const { WXPAY_APP_ID: appid, WXPAY_MCH_ID: mchid } = settings
  const library = () => import('wechatpay-axios-plugin')
  const publicKey = () => readFileSync(settings.WXPAY_PUBLIC_KEY_FILE, 'utf8')

  /** The client verifies the signature of every successful answer. */
  async function request<T>(method: 'GET' | 'POST', path: string, data?: object) {
    const { client } = new (await library()).Wechatpay({
      mchid,
      serial: settings!.WXPAY_SERIAL,
      privateKey: readFileSync(settings!.WXPAY_PRIVATE_KEY_FILE, 'utf8'),
      certs: { [settings!.WXPAY_PUBLIC_KEY_ID]: publicKey() },
      baseURL: process.env.WXPAY_URL || 'https://api.mch.weixin.qq.com/',
      timeout: gatewayTimeoutMs,
      proxy: false,
    })
    return (await client.v3.request<T>({ method, url: `/v3/pay/transactions/${path}`, data })).data
  }

  /** Resolves to undefined for an order that the gateway doesn't know. */
  const ifKnown = <T>(answer: Promise<T>) =>
    answer.catch((error: { response?: { status: number } }) => {
      if (error.response?.status === 404) return undefined
      throw error
    })

  function reportOf(trade: Transaction): TradeReport | undefined {
    if (trade.mchid !== mchid || trade.appid !== appid) return undefined
    return {
      order: { reference: trade.out_trade_no },
      orderNumber: trade.attach || trade.out_trade_no,
      state: states[trade.trade_state] ?? orderStates.failed,
      fen: trade.amount?.total ?? 0,
      tradeNumber: trade.transaction_id ?? '',
      tradeState: trade.trade_state,
      buyer: trade.payer?.openid ?? '',
      time: trade.success_time ? new Date(trade.success_time).toJSON() : null,
    }
  }

  return {
    async place(order, { notifyUrl }) {
      const { code_url } = await request<{ code_url: string }>('POST', 'native', {
        appid,
        mchid,
        description: order.subject,
        out_trade_no: order.reference,
        attach: order.out_trade_no,
        time_expire: `${beijingTime(expiryOf(order))}+08:00`,
        notify_url: notifyUrl,
        amount: { total: toFen(order.total_amount), currency: 'CNY' },
      })
      return { codeUrl: code_url }
    },
    async query({ reference }) {
      const trade = await ifKnown(request<Transaction>('GET', `out-trade-no/${reference}?mchid=${mchid}`))
      return trade && reportOf(trade)
    },
    async close({ reference }) {
      await ifKnown(request('POST', `out-trade-no/${reference}/close`, { mchid }))
    },
    async readNotice({ headers, body }) {
      const { Aes, Formatter, Rsa } = await library()
      const header = (name: string) => String(headers[`wechatpay-${name}`])
      const isFresh = Math.abs(Date.now() / 1000 - Number(header('timestamp'))) <= maxNoticeAgeSeconds
      const signed = Formatter.response(header('timestamp'), header('nonce'), body)
      if (!isFresh || !Rsa.verify(signed, header('signature'), publicKey())) return undefined
      const { ciphertext, nonce, associated_data } = JSON.parse(body).resource
      return reportOf(JSON.parse(Aes.AesGcm.decrypt(ciphertext, settings.WXPAY_API_V3_KEY, nonce, associated_data)))
    },
  }
}
