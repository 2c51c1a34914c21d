import { createPrivateKey } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { type AlipayShop, orderStates, type PayOrder } from '../../../records/pay'
import { beijingTime, expiryOf, type Gateway, gatewayTimeoutMs, requiredSettings, toFen, type TradeReport } from './gateway'

type Trade = Record<string, string | undefined>

const states: Record<string, TradeReport['state']> = {
  TRADE_SUCCESS: orderStates.paid,
  TRADE_FINISHED: orderStates.paid,
  TRADE_CLOSED: orderStates.failed,
}

const formatTime = (ms: number) => beijingTime(ms).replace('T', ' ')

/** Notices and answers to queries name the buyer and the time differently. */
function reportOf(trade: Trade): TradeReport {
  const time = trade.gmt_create ?? trade.send_pay_date
  return {
    order: { out_trade_no: trade.out_trade_no ?? '' },
    orderNumber: trade.out_trade_no ?? '',
    state: states[trade.trade_status ?? ''] ?? orderStates.waiting,
    fen: toFen(Number(trade.total_amount)),
    tradeNumber: trade.trade_no ?? '',
    tradeState: trade.trade_status ?? '',
    buyer: trade.buyer_id ?? trade.buyer_user_id ?? trade.buyer_open_id ?? '',
    time: time ? new Date(`${time.replace(' ', 'T')}+08:00`).toJSON() : null,
  }
}

/** Alipay's key tool writes bare Base64, which doesn't say whether it is PKCS#8 or PKCS#1. */
function parseBareKey(base64: string) {
  const der = { key: Buffer.from(base64, 'base64'), format: 'der' } as const
  try {
    return createPrivateKey({ ...der, type: 'pkcs8' })
  } catch {
    return createPrivateKey({ ...der, type: 'pkcs1' })
  }
}

/** Returns a private key as PKCS#8 PEM. */
function readPrivateKey(file: string) {
  const text = readFileSync(file, 'utf8')
  const key = text.includes('-----') ? createPrivateKey(text) : parseBareKey(text)
  return key.export({ format: 'pem', type: 'pkcs8' }) as string
}

/** Returns the gateway Alipay, or undefined if it isn't set up. Its library is loaded at the first use. */
export function alipay(): (Gateway & { shop: AlipayShop }) | undefined {
  const settings = requiredSettings('ALIPAY_APP_ID', 'ALIPAY_PRIVATE_KEY_FILE', 'ALIPAY_PUBLIC_KEY_FILE')
  if (!settings) return undefined
  const endpoint = new URL(process.env.ALIPAY_URL || 'https://openapi.alipay.com').origin
  const shop = { appId: settings.ALIPAY_APP_ID, gateway: `${endpoint}/gateway.do` }

  const client = async () =>
    new (await import('alipay-sdk')).AlipaySdk({
      ...shop,
      endpoint,
      keyType: 'PKCS8',
      privateKey: readPrivateKey(settings.ALIPAY_PRIVATE_KEY_FILE).trim(),
      alipayPublicKey: readFileSync(settings.ALIPAY_PUBLIC_KEY_FILE, 'utf8').trim(),
      timeout: gatewayTimeoutMs,
    })

  /** Asks about an order, or closes it. Returns undefined if the gateway has no trade: one exists once the buyer has signed in there. */
  async function request(action: 'query' | 'close', { out_trade_no }: PayOrder) {
    try {
      // Unlike `exec`, `curl` always verifies the signature of the answer.
      return (await (await client()).curl<Trade>('POST', `/v3/alipay/trade/${action}`, { body: { out_trade_no } })).data
    } catch (error) {
      if ((error as { code?: string }).code === 'ACQ.TRADE_NOT_EXIST') return undefined
      throw error
    }
  }

  return {
    shop,
    async place(order, callbacks) {
      const { out_trade_no, subject, body } = order
      const bizContent = {
        out_trade_no,
        subject,
        body,
        total_amount: order.total_amount.toFixed(2),
        product_code: 'FAST_INSTANT_TRADE_PAY',
        time_expire: formatTime(expiryOf(order)),
      }
      const fields = { ...callbacks, bizContent, timestamp: formatTime(Date.now()) }
      return { formaction: (await client()).pageExecute('alipay.trade.page.pay', 'POST', fields) }
    },
    async query(order) {
      const trade = await request('query', order)
      return trade && reportOf(trade)
    },
    async close(order) {
      await request('close', order)
    },
    async readNotice({ body }) {
      const trade = Object.fromEntries(new URLSearchParams(body))
      // The signature covers "name=value&…". With arbitrary names, any signed text that quotes such fields would pass as a notice.
      if (!Object.keys(trade).every((name) => /^\w+$/.test(name))) return undefined
      // The gateway signs the notices of all shops with the same key.
      const isOurs = trade.app_id === shop.appId && trade.sign_type === 'RSA2'
      return isOurs && (await client()).checkNotifySignV2(trade) ? reportOf(trade) : undefined
    },
  }
}
