import { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { FastifyError, FastifyInstance, FastifyReply, FastifyRequest, RequestPayload } from 'fastify'
import type { EndpointName } from '../../records/endpoints'
import { maxGuestBodyBytes, maxJsonValues } from '../../records/limits'
import { type UnknownWrite, unknownWrite } from '../../records/record'
import { signInExpired } from '../../records/user'
import { InvalidValue } from '../db/checkValue'
import type { ServerContext } from '../db/context'
import { authenticate } from './credentials'
import { asDiskFull } from './diskFull'
import { type Caller, type Call, type Endpoints, Refusal, refused } from './endpoint'
import { FirstReplies } from './firstReplies'
import { readMultipart } from './multipart'
import { acceptsGzip, LargeReply } from './largeReplies'
import { receiveInTurn } from './largeRequests'
import { isUnconvertible, withFewValues } from './limits'
import { endIfSilent } from './silence'
import { senderOf, turnsOf, workFor } from './turns'
import { withPlainKeys } from './values'

declare module 'fastify' {
  interface FastifyRequest {
    caller: Caller
  }
}

/** A larger body is held in memory only with no other one of its sender. */
const largeBodyBytes = 2 ** 20

/** Shorter replies gain too little from compression. */
const minCompressedLength = 2000

const maxKeyLength = 100

/** POST requests share one wildcard route; a GET request has the route of its endpoint. */
const endpointName = ({ params, routeOptions }: FastifyRequest) =>
  ((params as { '*'?: string })['*'] ?? routeOptions.url?.slice(1)) as EndpointName

/** A key that a query repeats counts once, so that handlers only ever see texts. */
const firstValues = (query: unknown) =>
  Object.fromEntries(Object.entries(query as object).map(([key, value]) => [key, [value].flat()[0]]))

/**
 * Returns the key that the client gave to a write. Some web views drop headers, so that it is in the query there. An `ask` is
 * about an upload that was not answered: it has no body, and the file is sent again only if its key is unknown.
 */
function writeKey({ headers, query }: FastifyRequest) {
  const { writekey, ask } = firstValues(query)
  const key = String(headers.writekey ?? writekey ?? '')
  return key.length <= maxKeyLength ? { key, ask: !!key && ask === '1' } : { key: '', ask: false }
}

/** Routes POST requests to the endpoints: authenticates the caller, checks his role, parses the body and calls the handler. */
export function serveEndpoints(app: FastifyInstance, context: ServerContext, endpoints: Endpoints) {
  const firstReplies = new FirstReplies(context)

  /** This runs before the body is read, so that a refused caller uploads nothing. */
  async function authorize(request: FastifyRequest, reply: FastifyReply) {
    const name = endpointName(request)
    if (!Object.hasOwn(endpoints, name)) return reply.code(404).send(refused('没有这个接口！'))
    const { caller, stale } = authenticate(context, request)
    if (!endpoints[name]!.roles.includes(caller.Role)) return reply.send(refused(stale ? signInExpired : '没有权限！'))
    const size = Number(request.headers['content-length'] ?? (request.headers['transfer-encoding'] ? Infinity : 0))
    if (!caller.ID && size > maxGuestBodyBytes) return reply.send(refused('上传的内容太大！'))
    request.caller = caller
    // Files are written to the disk as they arrive. Fastify itself knows a form only once it is parsed.
    const isForm = /^multipart\//i.test(request.headers['content-type'] ?? '')
    const { key, ask } = writeKey(request)
    if (key && !ask) firstReplies.noteArrival({ user: caller.ID, endpoint: name, key }, request.raw, reply.raw)
    // Nothing is read from a request that waits for others, so that it only seems silent.
    if (size > largeBodyBytes && !isForm) await receiveInTurn(caller.ID, request.raw, reply.raw)
    else endIfSilent(request.raw)
  }

  async function limitValues(request: FastifyRequest, _: FastifyReply, payload: RequestPayload) {
    // Each value has at least one byte.
    const mayHaveTooMany = !(Number(request.headers['content-length']) <= maxJsonValues) && !request.isMultipart()
    return mayHaveTooMany ? Readable.from(withFewValues(payload as Readable), { objectMode: false }) : payload
  }

  async function dispatch(request: FastifyRequest, response: FastifyReply) {
    const { key, ask } = writeKey(request)
    const endpoint = endpointName(request)
    const write = { user: request.caller.ID, endpoint, key }
    // Who has sent a write with a key comes back for the reply, so it is not dropped when his connection breaks.
    const sender = senderOf(request.caller.ID, key ? undefined : response.raw)
    if (ask) {
      const unknown: UnknownWrite = { ...refused(unknownWrite), received: firstReplies.received(write) }
      return workFor(sender, () => firstReplies.find(write)) ?? unknown
    }
    const form = request.isMultipart() ? await readMultipart(request, context) : undefined
    const body = form?.body ?? request.body ?? {}
    const call: Call = {
      user: request.caller,
      body,
      query: firstValues(request.query),
      files: form?.files ?? [],
      ip: request.ip,
      cookies: request.headers.cookie ?? '',
      setCookie: (cookie) => response.header('Set-Cookie', request.protocol === 'https' ? `${cookie}; Secure` : cookie),
      page: request.headers.referer ?? '',
      origin: `${request.protocol}://${request.host}`,
    }
    let reply: unknown
    try {
      if (isUnconvertible(body)) throw new InvalidValue()
      call.body = withPlainKeys(body)
      const run = () => endpoints[endpoint]!.handler(call)
      const runOnce = () => (key ? (firstReplies.find(write) ?? firstReplies.run(write, run)) : run())
      reply = await workFor(sender, () => sender.turns.take(runOnce))
    } finally {
      if (reply instanceof Readable && form) reply.once('close', form.remove)
      else form?.remove()
    }
    return reply instanceof LargeReply ? reply.payloadFor(response) : (reply ?? '')
  }

  addBodyParsers(app)
  app.decorateRequest('caller')
  app.setErrorHandler<FastifyError>((error, request, reply) => {
    reply.code(200)
    const full = asDiskFull(error)
    if (full) {
      console.error(`${full.message}（${context.folder}，${endpointName(request)}）`)
      return reply.send(refused(full.message))
    }
    if (error instanceof Refusal || error instanceof InvalidValue) return reply.send(refused(error.message, error.field))
    if (error.statusCode === 413) return reply.send(refused('上传的内容太大！'))
    if (error.statusCode && error.statusCode < 500) return reply.send(refused('请求格式错误！'))
    console.error(`${endpointName(request)}: ${redact(request, error.stack ?? error.message)}`)
    return reply.send({ code: '50000', msg: '服务器发生错误，请稍后重试！' })
  })
  app.post('/*', { onRequest: authorize, preParsing: limitValues, onSend: compressReply }, dispatch)
  for (const [name, { allowsGet }] of Object.entries(endpoints)) {
    if (allowsGet)
      app.get(`/${name}`, { onRequest: authorize }, (request, reply) =>
        dispatch(request, reply.header('Cache-Control', 'no-store')),
      )
  }
}

/** Removes the request's values from an error's text: they may be passwords or keys. */
function redact({ body, query, headers }: FastifyRequest, text: string) {
  const sent = [body, query, headers].flatMap((source) => Object.values(source ?? {}))
  const quotable = sent.filter((value): value is string => typeof value === 'string' && value.length > 3)
  return quotable.reduce((redacted, value) => redacted.replaceAll(value, '…'), text)
}

const compress = promisify<string, object, Buffer>(gzip)

/** Gzips long replies. Lessons are large and repetitive, and a whole class loads them over one connection. */
async function compressReply(request: FastifyRequest, reply: FastifyReply, payload: unknown) {
  if (typeof payload !== 'string' || payload.length < minCompressedLength || !acceptsGzip(request)) return payload
  reply.header('Content-Encoding', 'gzip').removeHeader('Content-Length')
  return compress(payload, { level: 1 })
}

/** Adds parsers for JSON, where an empty body counts as `{}`, and for percent-encoded text. */
function addBodyParsers(app: FastifyInstance) {
  const parse = app.getDefaultJsonParser('error', 'error')
  app.removeAllContentTypeParsers()
  app.addContentTypeParser('application/json', { parseAs: 'buffer' }, (request, body, done) => {
    if (!body.length) return done(null, {})
    const turns = turnsOf(request.caller.ID)
    const text = () => body.toString()
    if (body.length < largeBodyBytes) return void turns.take(() => parse(request, text(), done))
    // To copy and parse a learning record of many megabytes in one go would hold up others. They are served after the first
    // `setImmediate`, which still belongs to the turn of the event loop that has copied the body.
    const goOn = () => void turns.take(text).then((json) => turns.take(() => parse(request, json, done)))
    setImmediate(() => setImmediate(goOn))
  })
  app.addContentTypeParser(['text/plain', 'application/x-www-form-urlencoded'], { parseAs: 'string' }, (_, body, done) => {
    try {
      done(null, decodeURIComponent(body as string))
    } catch {
      done(Object.assign(new Error('not percent-encoded'), { statusCode: 400 }))
    }
  })
}
