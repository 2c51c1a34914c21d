import { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { FastifyError, FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { ServerContext } from '../db/context'
import { authenticate } from './credentials'
import { type Caller, type Call, type Endpoints, Refusal, refused } from './endpoint'
import { clearUploads, readForm } from './multipart'
import { maxJsonNodes, countJsonNodes } from './limits'

declare module 'fastify' {
  interface FastifyRequest {
    caller: Caller
  }
}

/** Guests send no more than small forms: bytes. */
const guestLimit = 2 ** 20

const endpointOf = (request: FastifyRequest) => (request.params as Record<'*', string>)['*']

/** Finds out who asks, whether his role may, reads what he sent, and answers. */
export function answerRequests(app: FastifyInstance, context: ServerContext, endpoints: Endpoints) {
  /** Before the body is read: nobody uploads what he may not send. */
  async function admit(request: FastifyRequest, reply: FastifyReply) {
    const name = endpointOf(request)
    if (!Object.hasOwn(endpoints, name)) return reply.code(404).send(refused('没有这个接口！'))
    const { caller, stale } = authenticate(context, request)
    if (!endpoints[name]!.roles.includes(caller.Role))
      return reply.send(refused(stale ? '原登录已失效，请重新登录！' : '没有权限！'))
    const size = Number(request.headers['content-length'] ?? (request.headers['transfer-encoding'] ? Infinity : 0))
    if (!caller.ID && size > guestLimit) return reply.send(refused('上传的内容太大！'))
    request.caller = caller
  }

  async function handler(request: FastifyRequest) {
    const form = request.isMultipart() ? await readForm(request, context) : undefined
    const call: Call = {
      user: request.caller,
      body: form?.body ?? request.body ?? {},
      query: request.query as Call['query'],
      files: form?.files ?? [],
      ip: request.ip,
      page: request.headers.referer ?? '',
    }
    let reply: unknown
    try {
      reply = await endpoints[endpointOf(request)]!.handler(call)
    } finally {
      if (reply instanceof Readable && form) reply.once('close', form.remove)
      else form?.remove()
    }
    return reply ?? ''
  }

  clearUploads(context)
  readTexts(app)
  compressReplies(app)
  app.decorateRequest('caller')
  app.setErrorHandler<FastifyError>((error, request, reply) => {
    reply.code(200)
    if (error instanceof Refusal) return reply.send(refused(error.message))
    if (error.statusCode === 413) return reply.send(refused('上传的内容太大！'))
    if (error.statusCode && error.statusCode < 500) return reply.send(refused('请求格式错误！'))
    console.error(`${endpointOf(request)}: ${withoutSent(request, error.stack ?? error.message)}`)
    return reply.send({ code: '50000', msg: '服务器发生错误，请稍后重试！' })
  })
  app.post('/*', { onRequest: admit }, handler)
}

/** An error's text without what it quotes of the request: that may be a password or a key. */
function withoutSent({ body, query, headers }: FastifyRequest, text: string) {
  const sent = [body, query, headers].flatMap((part) => Object.values(part ?? {}))
  const quotable = sent.filter((value): value is string => typeof value === 'string' && value.length > 3)
  return quotable.reduce((said, value) => said.replaceAll(value, '…'), text)
}

/** Lessons are long and say the same again and again, and a whole class reads them over one line. */
function compressReplies(app: FastifyInstance) {
  const pack = promisify<string, object, Buffer>(gzip)
  app.addHook('onSend', async (request, reply, payload) => {
    const accepted = String(request.headers['accept-encoding']).includes('gzip')
    if (typeof payload !== 'string' || payload.length < 2000 || !accepted) return payload
    reply.header('Content-Encoding', 'gzip').removeHeader('Content-Length')
    return pack(payload, { level: 1 })
  })
}

/** Bodies that are no form: JSON, where an empty one is none, and percent-encoded text. */
function readTexts(app: FastifyInstance) {
  const parse = app.getDefaultJsonParser('error', 'error')
  app.removeAllContentTypeParsers()
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (request, body, done) => {
    if (!body) return done(null, {})
    if (countJsonNodes(body as string) < maxJsonNodes) return parse(request, body as string, done)
    done(Object.assign(new Error('too many parts'), { statusCode: 413 }))
  })
  app.addContentTypeParser(['text/plain', 'application/x-www-form-urlencoded'], { parseAs: 'string' }, (_, body, done) => {
    try {
      done(null, decodeURIComponent(body as string))
    } catch {
      done(Object.assign(new Error('not percent-encoded'), { statusCode: 400 }))
    }
  })
}
