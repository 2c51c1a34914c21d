// The adapter for outside services that speak the open `/v1/audio/…` and `/v1/images/…` protocol, hosted or self-hosted.
// What they return is untrusted: callers store it through `storeFiles`, which checks it like an upload.
import { sysNodes } from '../../records/sys'
import type { ServerContext } from '../db/context'
import { refuse } from '../http/endpoint'

/** Each job's name in messages, the directory of the system table that configures it, and the row with its model. */
const jobs = {
  speech: { name: '语音合成', node: sysNodes.speechKeys, modelRow: 'speechModel' },
  transcription: { name: '语音识别', node: sysNodes.speechKeys, modelRow: 'transcriptionModel' },
  imageGeneration: { name: '智能绘画', node: sysNodes.drawingKeys, modelRow: 'generationModel' },
  imageEdit: { name: '参考图绘画', node: sysNodes.drawingKeys, modelRow: 'editModel' },
}
export type Job = keyof typeof jobs

/** The limits on one request. Drawing several pictures takes minutes. */
export const limits = { tokenSeconds: 20, jobSeconds: 180, replyBytes: 64 * 2 ** 20 }

const rowOf = ({ tables }: ServerContext, node: number, Title: string) =>
  tables.syss.where({ Pid: node, Dir: 0, Valid: 1, Title })[0]
const setting = (context: ServerContext, node: number, title: string) => rowOf(context, node, title)?.Vstring.trim() ?? ''

/** A job is set up when its service has an address and the job has a model. */
export const isSetUp = (context: ServerContext, job: Job) =>
  Boolean(setting(context, jobs[job].node, 'url') && setting(context, jobs[job].node, jobs[job].modelRow))

export function checkSetUp(context: ServerContext, job: Job) {
  if (!isSetUp(context, job)) refuse(`没有设置${jobs[job].name}服务，请联系管理员！`)
}

/** Posts a request and reads the whole reply. The status is 0 for no reply, a redirect, or a reply that is too large. */
async function post(url: string, request: Pick<RequestInit, 'body' | 'headers'>, timeoutSeconds: number) {
  const noReply = { status: 0, content: Buffer.alloc(0) }
  try {
    const signal = AbortSignal.timeout(timeoutSeconds * 1000)
    const reply = await fetch(url, { ...request, method: 'POST', redirect: 'error', signal })
    const chunks: Uint8Array[] = []
    let size = 0
    for await (const chunk of reply.body ?? []) {
      if ((size += chunk.length) > limits.replyBytes) return noReply
      chunks.push(chunk)
    }
    return { status: reply.status, content: Buffer.concat(chunks) }
  } catch {
    return noReply // The error is not logged, because it may quote the address or the key.
  }
}

/** Returns a member of a JSON reply, or undefined if the reply is something else. */
function jsonMember(content: Buffer, name: string): unknown {
  try {
    return JSON.parse(content.toString())?.[name]
  } catch {
    return undefined
  }
}

/** Exchanges OAuth client credentials for a bearer token, always at the address stored in the service's directory. */
export async function fetchToken(
  context: ServerContext,
  node: number,
  credentials: { grant_type: string; client_id: string; client_secret: string },
): Promise<string> {
  const url = setting(context, node, 'tokenurl') || refuse('该服务没有设置 tokenurl！')
  const { status, content } = await post(url, { body: new URLSearchParams(credentials) }, limits.tokenSeconds)
  if (!status) refuse('密钥服务没有响应！')
  const token = status === 200 && jsonMember(content, 'access_token')
  return typeof token === 'string' && /^[!-~]+$/.test(token) ? token : refuse(`密钥服务没有给出token（${status}）！`)
}

async function renewToken(context: ServerContext, node: number) {
  const token = await fetchToken(context, node, {
    grant_type: 'client_credentials',
    client_id: setting(context, node, 'apiKey'),
    client_secret: setting(context, node, 'secretKey'),
  })
  const row = rowOf(context, node, 'token')
  if (row) context.tables.syss.update(row.ID, { Vstring: token })
  return token
}

type Fields = Record<string, string | number | File>

/** Encodes the fields as a multipart form if one of them is a file, otherwise as JSON. */
function encode(fields: Fields): FormData | Blob {
  if (!Object.values(fields).some((value) => value instanceof File))
    return new Blob([JSON.stringify(fields)], { type: 'application/json' })
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) form.set(name, value instanceof File ? value : String(value))
  return form
}

/**
 * Sends a job and returns the reply's content. Without a "tokenurl" the bearer is "apiKey"; with one it is the stored token,
 * which is renewed once if the service rejects it.
 */
async function send(context: ServerContext, job: Job, path: string, fields: Fields): Promise<Buffer> {
  checkSetUp(context, job)
  const { name, node, modelRow } = jobs[job]
  const url = setting(context, node, 'url').replace(/\/+$/, '') + path
  const body = encode({ model: setting(context, node, modelRow), ...fields })
  const postAs = (bearer: string) =>
    post(url, { body, headers: bearer ? { authorization: `Bearer ${bearer}` } : {} }, limits.jobSeconds)

  const usesTokens = Boolean(setting(context, node, 'tokenurl'))
  let reply = await postAs(setting(context, node, usesTokens ? 'token' : 'apiKey'))
  if (reply.status === 401 && usesTokens) reply = await postAs(await renewToken(context, node))
  if (!reply.status) refuse(`${name}服务没有响应！`)
  // The service's own explanation is not passed on, because it may quote the key.
  if (reply.status !== 200) refuse(`${name}服务拒绝了请求（${reply.status}）！`)
  return reply.content
}

const refuseReply = (job: Job) => refuse(`${jobs[job].name}服务的回复无法识别！`)

/** Returns the text as MP3. `speed` is a factor, 1 for the voice's normal speed. */
export async function generateSpeech(context: ServerContext, request: { input: string; voice: string; speed: number }) {
  const sound = await send(context, 'speech', '/audio/speech', { ...request, response_format: 'mp3' })
  return sound.length ? sound : refuseReply('speech')
}

/** Returns what is said in a WAV recording, which may be nothing. `language` is an ISO 639-1 code, such as "zh". */
export async function transcribe(context: ServerContext, wav: Uint8Array, language: string): Promise<string> {
  const file = new File([new Uint8Array(wav)], 'speech.wav', { type: 'audio/wav' })
  const text = jsonMember(await send(context, 'transcription', '/audio/transcriptions', { file, language }), 'text')
  return typeof text === 'string' ? text : refuseReply('transcription')
}

/** `size` is width and height in pixels, as in "1024x768"; `n` is the number of pictures. */
type ImageRequest = { prompt: string; size: string; n: number }

/** Returns at least one picture and at most `n`. Addresses in the reply are never fetched. */
async function requestImages(context: ServerContext, job: Job, path: string, fields: ImageRequest & Fields) {
  const data = jsonMember(await send(context, job, path, { ...fields, response_format: 'b64_json' }), 'data')
  const encoded: unknown[] = Array.isArray(data) ? data.slice(0, fields.n).map((image) => image?.b64_json) : []
  if (!encoded.length) refuseReply(job)
  return encoded.map((image) => (image && typeof image === 'string' ? Buffer.from(image, 'base64') : refuseReply(job)))
}

export const generateImages = (context: ServerContext, request: ImageRequest) =>
  requestImages(context, 'imageGeneration', '/images/generations', request)

/** Draws pictures after a reference picture, given as PNG. */
export const editImage = (context: ServerContext, png: Uint8Array, request: ImageRequest) =>
  requestImages(context, 'imageEdit', '/images/edits', {
    ...request,
    image: new File([new Uint8Array(png)], 'reference.png', { type: 'image/png' }),
  })
