// A stand-in for both payment gateways. It signs and verifies with `node:crypto` alone, so it checks their libraries from outside.
import { createCipheriv, generateKeyPairSync, type KeyObject, randomUUID, sign, verify } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Fastify, { type FastifyReply, type FastifyRequest } from 'fastify'
import type { GatewayName } from '../../records/pay'

/** An order as its gateway knows it. */
export interface Trade {
  gateway: GatewayName
  number: string
  fen: number
  notifyUrl: string
  returnUrl?: string
  attach?: string
  paid?: boolean
  closed?: boolean
}

/** The ways in which a notice can differ from the genuine one. */
export interface Tampering {
  fen?: number
  shop?: string
  forged?: boolean
  unpaid?: boolean
  /** Alipay only: the signature is that of an API answer to another shop, which quotes the notice's fields. */
  quoted?: boolean
}

type Fields = Record<string, string>

const newKeys = () => generateKeyPairSync('rsa', { modulusLength: 2048 })
const [shopID, apiKey] = ['1900001', 'k'.repeat(32)]
const signature = (text: string, key: KeyObject) => sign('sha256', Buffer.from(text), key).toString('base64')
const canonical = (fields: Fields) =>
  Object.keys(fields)
    .toSorted()
    .map((key) => `${key}=${fields[key]}`)
    .join('&')

const alipayTrade = (trade: Trade, { fen = trade.fen, unpaid = !trade.paid }: Tampering = {}) => ({
  out_trade_no: trade.number,
  trade_no: `T${trade.number}`,
  total_amount: (fen / 100).toFixed(2),
  trade_status: trade.closed ? 'TRADE_CLOSED' : unpaid ? 'WAIT_BUYER_PAY' : 'TRADE_SUCCESS',
})

const wxpayTrade = (trade: Trade, { fen = trade.fen, unpaid = !trade.paid, shop = shopID }: Tampering = {}) => ({
  appid: 'wx1',
  mchid: shop,
  out_trade_no: trade.number,
  transaction_id: `T${trade.number}`,
  attach: trade.attach,
  trade_state: trade.closed ? 'CLOSED' : unpaid ? 'NOTPAY' : 'SUCCESS',
  success_time: '2026-03-05T19:00:00+08:00',
  amount: { total: fen },
})

function encryptResource(resource: object) {
  const [nonce, associated_data] = [randomUUID().slice(0, 12), 'transaction']
  const cipher = createCipheriv('aes-256-gcm', apiKey, nonce).setAAD(Buffer.from(associated_data))
  const encrypted = Buffer.concat([cipher.update(JSON.stringify(resource)), cipher.final(), cipher.getAuthTag()])
  return { ciphertext: encrypted.toString('base64'), nonce, associated_data }
}

/** Starts the stand-in and puts its settings into the environment, for servers in this process and in its children. */
export async function startPaymentGateways() {
  const [shopKeys, gatewayKeys] = [newKeys(), newKeys()]
  const trades: Trade[] = []
  const behaviour = { forgesAnswers: false }
  const isFromShop = (text: string, signed = '') =>
    verify('sha256', Buffer.from(text), shopKeys.publicKey, Buffer.from(signed, 'base64'))
  const signingKey = (forged?: boolean) => (forged ? shopKeys : gatewayKeys).privateKey

  function signedHeaders(gateway: GatewayName, body: string, forged?: boolean) {
    const [prefix, time] = gateway === 'alipay' ? ['alipay', Date.now()] : ['wechatpay', Math.floor(Date.now() / 1000)]
    return {
      'content-type': 'application/json',
      [`${prefix}-timestamp`]: String(time),
      [`${prefix}-nonce`]: 'nonce',
      [`${prefix}-serial`]: 'PUB_KEY_ID_1',
      [`${prefix}-signature`]: signature(`${time}\nnonce\n${body}\n`, signingKey(forged)),
    }
  }
  function answer(reply: FastifyReply, gateway: GatewayName, content: object) {
    const body = JSON.stringify(content)
    return reply.headers(signedHeaders(gateway, body, behaviour.forgesAnswers)).send(body)
  }
  const tradeOf = (number: string) => trades.find((trade) => trade.number === number)

  const app = Fastify({ forceCloseConnections: true })
  app.removeAllContentTypeParsers()
  app.addContentTypeParser('*', { parseAs: 'string' }, (_, body, done) => done(null, body))

  async function checkWxpayRequest({ method, url, headers, body = '' }: FastifyRequest) {
    const sent = Object.fromEntries([...headers.authorization!.matchAll(/(\w+)="([^"]*)"/g)].map((match) => match.slice(1)))
    if (!isFromShop(`${method}\n${url}\n${sent.timestamp}\n${sent.nonce_str}\n${body}\n`, sent.signature))
      throw new Error('unsigned')
  }
  app.post<{ Body: string }>('/v3/pay/transactions/native', { preHandler: checkWxpayRequest }, ({ body }, reply) => {
    const { out_trade_no: number, amount, attach, notify_url } = JSON.parse(body)
    if (number.length > 32) throw new Error('the order number is too long')
    trades.push({ gateway: 'wxpay', number, fen: amount.total, notifyUrl: notify_url, attach })
    return answer(reply, 'wxpay', { code_url: `weixin://wxpay/bizpayurl?pr=${trades.length}` })
  })
  app.get<{ Params: Fields }>(
    '/v3/pay/transactions/out-trade-no/:number',
    { preHandler: checkWxpayRequest },
    ({ params }, reply) => {
      const trade = tradeOf(params.number!)
      return trade ? answer(reply, 'wxpay', wxpayTrade(trade)) : reply.code(404).send({ code: 'ORDER_NOT_EXIST' })
    },
  )

  app.post<{ Params: Fields }>(
    '/v3/pay/transactions/out-trade-no/:number/close',
    { preHandler: checkWxpayRequest },
    ({ params }, reply) => {
      const trade = tradeOf(params.number!)
      if (!trade) return reply.code(404).send({ code: 'ORDER_NOT_EXIST' })
      if (trade.paid) return reply.code(400).send({ code: 'ORDERPAID' })
      trade.closed = true
      return reply
        .code(204)
        .headers(signedHeaders('wxpay', '', behaviour.forgesAnswers))
        .send()
    },
  )

  /** Takes the fields of an Alipay form, as the gateway's cashier page does. */
  function submitForm({ sign: signed, ...fields }: Fields) {
    const age = Date.now() - Date.parse(`${fields.timestamp}+08:00`)
    if (!isFromShop(canonical(fields), signed) || Math.abs(age) > 600_000) throw new Error('unsigned, or not in Beijing time')
    const { out_trade_no: number, total_amount } = JSON.parse(fields.biz_content!)
    const urls = { notifyUrl: fields.notify_url!, returnUrl: fields.return_url }
    trades.push({ gateway: 'alipay', number, fen: Math.round(100 * total_amount), ...urls })
  }
  app.post<{ Body: string; Querystring: Fields }>('/gateway.do', ({ query, body }, reply) => {
    submitForm({ ...query, ...Object.fromEntries(new URLSearchParams(body)) })
    return reply.type('text/html').send(`<a href="/cashier/${trades.length - 1}">pay</a>`)
  })
  app.get<{ Params: Fields }>('/cashier/:index', ({ params }, reply) =>
    reply.redirect(Object.assign(trades[Number(params.index)]!, { paid: true }).returnUrl!),
  )
  app.post<{ Body: string; Params: Fields }>('/v3/alipay/trade/:action', ({ url, headers, body, params }, reply) => {
    const [, credentials, signed] = /^\S+ (.*),sign=(.*)$/.exec(headers.authorization!)!
    if (!isFromShop(`${credentials}\nPOST\n${url}\n${body}\n`, signed)) throw new Error('unsigned')
    const trade = tradeOf(JSON.parse(body).out_trade_no)
    if (!trade) return reply.code(400).send({ code: 'ACQ.TRADE_NOT_EXIST' })
    if (params.action === 'close') {
      if (trade.paid) return reply.code(400).send({ code: 'ACQ.REASON_TRADE_STATUS_INVALID' })
      trade.closed = true
    }
    return answer(reply, 'alipay', alipayTrade(trade))
  })

  function notice(trade: Trade, tampering: Tampering): RequestInit {
    if (trade.gateway === 'wxpay') {
      // The indentation breaks the signature for a server that verifies JSON of its own writing.
      const body = JSON.stringify({ resource: encryptResource(wxpayTrade(trade, tampering)) }, null, 1)
      return { body, headers: signedHeaders('wxpay', body, tampering.forged) }
    }
    const more = { app_id: tampering.shop ?? shopID, buyer_id: '2088', subject: '100%好', gmt_create: '2026-03-05 19:00:00' }
    const quotation = tampering.quoted && { [`${Date.now()}\nnonce\n{"subject":"`]: '', z: '"}\n' }
    const fields = { ...alipayTrade(trade, tampering), ...more, ...quotation }
    const signed = signature(canonical(fields), signingKey(tampering.forged))
    return { body: new URLSearchParams({ ...fields, sign_type: 'RSA2', sign: signed }) }
  }

  const address = await app.listen({ port: 0, host: '127.0.0.1' })
  const folder = mkdtempSync(join(tmpdir(), 'qelvo-keys-'))
  const [privateFile, publicFile] = [join(folder, 'shop.pem'), join(folder, 'gateway.pem')]
  writeFileSync(privateFile, shopKeys.privateKey.export({ format: 'pem', type: 'pkcs8' }))
  writeFileSync(publicFile, gatewayKeys.publicKey.export({ format: 'pem', type: 'spki' }))
  const settings = {
    ALIPAY_URL: address,
    ALIPAY_APP_ID: shopID,
    ALIPAY_PRIVATE_KEY_FILE: privateFile,
    ALIPAY_PUBLIC_KEY_FILE: publicFile,
    WXPAY_URL: address,
    WXPAY_APP_ID: 'wx1',
    WXPAY_MCH_ID: shopID,
    WXPAY_SERIAL: 'SHOP1',
    WXPAY_PRIVATE_KEY_FILE: privateFile,
    WXPAY_PUBLIC_KEY_ID: 'PUB_KEY_ID_1',
    WXPAY_PUBLIC_KEY_FILE: publicFile,
    WXPAY_API_V3_KEY: apiKey,
  }
  Object.assign(process.env, settings)

  return {
    address,
    behaviour,
    /** Forgets all trades. Order numbers count in seconds, so two tests can make the same one. */
    reset() {
      trades.length = 0
      behaviour.forgesAnswers = false
    },
    trades,
    /** Opens the page on which an order is paid, and returns its trade. An Alipay order exists only once its `form` is submitted. */
    open(form?: string): Trade {
      if (form) {
        const inputs = [...form.matchAll(/name="(\w+)" value="([^"]*)"/g)].map(([, key, value]) => [
          key,
          value!.replaceAll('&quot;', '"'),
        ])
        submitForm(Object.fromEntries([...new URL(/action="([^"]+)"/.exec(form)![1]!).searchParams, ...inputs]))
      }
      return trades.at(-1)!
    },
    /** Pays the latest order, which no notice reports yet. */
    pay(form?: string): Trade {
      return Object.assign(this.open(form), { paid: true })
    },
    /** Sends the notice of a trade, and returns whether the server confirmed it. */
    notify: async (trade: Trade, tampering: Tampering = {}) =>
      (await fetch(trade.notifyUrl, { method: 'POST', ...notice(trade, tampering) })).ok,
    async close() {
      for (const name of Object.keys(settings)) delete process.env[name]
      await app.close()
      rmSync(folder, { recursive: true })
    },
  }
}
export type PaymentGateways = Awaited<ReturnType<typeof startPaymentGateways>>
