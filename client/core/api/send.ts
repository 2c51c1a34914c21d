import {
  AxiosError,
  type AxiosProgressEvent,
  type AxiosRequestConfig,
  type AxiosResponse,
  CanceledError,
  create,
  isCancel,
} from 'axios'
import { reactive } from 'vue'
import type { EndpointName } from '../../../records/endpoints'
import { type ServerReply, unknownWrite } from '../../../records/record'
import { signInExpired } from '../../../records/user'
import { common } from '../common'
import { report } from '../report'
import { endWhenStill } from './endWhenStill'
import { beginWrite, forgetOvertaken, keepUnanswered, type Write } from './writeKeys'

/*
 * Sends requests over a network that may be slow, broken or lying. Reads have a time limit. A write is sent again until it is
 * answered or the person stops waiting; its key lets the server carry it out once.
 */

declare module 'axios' {
  interface AxiosRequestConfig {
    /** a network failure of this request, or the refusal of a read, shows no message */
    silent?: true
    /** nobody waits for it: the window stays free */
    background?: true
    /** milliseconds without any progress after which a try has failed */
    maxSilence?: number
    /** it has all its tries even after a start that found no server */
    isPersistent?: true
    /** It ends after so many tries where no way leads to the server. One that is only slow has all its time. */
    triesWhenCutOff?: number
    /** what a write is recognised by when it is sent again, if not by its body */
    content?: unknown
  }
}

export const pending = reactive({
  /** The number of requests that the person waits for. The window shows a spinner while there are any. */
  requests: 0,
  /** The last try of one of them found no way to the server. */
  isCutOff: false,
  /** how far a long upload or download is, in megabytes: "12 / 104 M" */
  progress: '',
})

const megabyte = 2 ** 20
/** The size of a compressed download is not known before its end. */
function showProgress({ loaded, total = 0 }: AxiosProgressEvent) {
  const megabytes = [loaded, total].filter(Boolean).map((bytes) => Math.floor(bytes / megabyte))
  if (loaded > megabyte) pending.progress = `${megabytes.join(' / ')} M`
}

export const http = create()

const second = 1000
/** A read that takes longer has no answer on its way. A write may keep the server busy for longer, and joins it when sent again. */
export const maxSilence = { read: 15 * second, write: 15 * second, whileUnreachable: 3 * second }
/** The first try is given up sooner, since a lost request never gets an answer. Each that ended so leaves the next one more time. */
const firstSilence = 5 * second
/** The pauses between tries; the last one repeats. */
export const pauses = [0.2, 0.3, 0.5, 0.8, 1.2, 2, 3].map((seconds) => seconds * second)
/** A stopped server is reported after some eight seconds. */
const maxTries = 8

let waiting = new AbortController()
/** False from a start without the server until it answers: then there is one short try. */
let isReachable = true

let isInStep = false
/** The person has stopped waiting for the step under way, which writes nothing more. */
let isStepLeft = false

function endRequests() {
  waiting.abort()
  waiting = new AbortController()
  isStepLeft = isInStep
  pending.requests = 0
}

/**
 * Counts work as one request more or less until it has ended. What the person has stopped waiting for isn't counted, so that the
 * spinner shows at once for what he does next.
 */
export async function whileCounted<T>(change: 1 | -1, work: () => Promise<T>): Promise<T> {
  const { signal } = waiting
  pending.requests += change
  return work().finally(() => {
    if (!signal.aborted) pending.requests -= change
  })
}

/** Ends early when the signal does. */
const pause = (ms: number, signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    const end = () => {
      clearTimeout(timer)
      signal.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, ms)
    signal.addEventListener('abort', end)
  })

/** Runs requests that the person waits for as one: once he stops, the writes that would follow are not sent either. */
export async function waitAsOne<T>(work: () => Promise<T>): Promise<T> {
  isInStep = true
  try {
    return await work()
  } finally {
    isInStep = isStepLeft = false
  }
}

/** Gives up waiting for what may never end, such as an answer of the app around the page. */
const waysOut = new Set<() => void>()

/** Ends all that the person waits for. A write keeps its key, so that sending it again is safe. */
export function stopWaiting() {
  endRequests()
  for (const leave of waysOut) leave()
}

/** Returns the result of work, or throws if the person stops waiting for it. */
export function unlessLeft<T>(work: Promise<T>): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const leave = () => reject(new Error('没有等到答复！'))
    waysOut.add(leave)
    void work.then(resolve, reject).finally(() => waysOut.delete(leave))
  })
}

/** Ends the requests to a server that doesn't answer at the start. */
export function assumeUnreachable() {
  endRequests()
  isReachable = false
}

export const isRefusal = (reply: unknown): reply is ServerReply =>
  typeof reply === 'object' && reply !== null && 'code' in reply && Number(reply.code) !== 0

export const isServerError = (reply?: ServerReply) => String(reply?.code) === '50000'

/** The session as this module sees it. `core/session.ts` plugs in how the same person signs in again on the spot. */
export const expiry = { signInAgain: async (): Promise<boolean> => false }
let expiredToken = ''

/** Returns whether the server has refused the current sign-in. */
export const isSignInExpired = () => !!common.token && common.token === expiredToken

function credentials() {
  const signedIn = common.token && common.userID
  const token = signedIn ? common.token : localStorage.getItem('Token')
  const id = signedIn ? common.userID : localStorage.getItem('ID')
  return token && id ? { token, id } : undefined
}

/** The Android web view drops custom headers on some devices. */
const dropsHeaders = () => /Android/.test(navigator.userAgent) && /WebView/.test(navigator.userAgent)

/** Returns the name of a file that can't be read any more, since it was moved, changed or deleted after it was picked. */
async function findLostFile(form: FormData): Promise<string | undefined> {
  for (const file of form.values()) {
    if (!(file instanceof File)) continue
    const firstByte = file.slice(0, 1)
    if (!(await firstByte.arrayBuffer().catch(() => undefined))) return file.name
  }
  return undefined
}

/** Sends a request once. It ends when nothing has moved for a while, or the person stops waiting. */
async function attempt(config: AxiosRequestConfig, silence: number, key?: string, ask?: 1, before?: number) {
  // The browser reports it like a broken line, so it would be sent without end.
  const lostFile = !ask && config.data instanceof FormData && (await findLostFile(config.data))
  if (lostFile) return { data: { code: 1, msg: `“${lostFile}”读不出来，请重新选择！` } } as AxiosResponse
  const ending = new AbortController()
  const end = () => ending.abort()
  const noteProgress = endWhenStill(ending, silence, async () => (await attempt(config, firstSilence, key, 1)).data, before)
  const leaving = config.background ? undefined : waiting.signal
  leaving?.addEventListener('abort', end)
  function onProgress(event: AxiosProgressEvent, bodyBytes = 0) {
    noteProgress(bodyBytes)
    if (leaving) showProgress(event)
  }
  const user = credentials()
  const inQuery = dropsHeaders()
  try {
    const response = await http.request({
      ...config,
      baseURL: common.serverPath,
      data: ask ? undefined : config.data,
      params: { ...config.params, ...(inQuery && { ...user, writekey: key }), ask },
      headers: inQuery ? {} : { ...(user && { Token: user.token, ID: String(user.id) }), ...(key && { WriteKey: key }) },
      signal: ending.signal,
      onUploadProgress: (event) => onProgress(event, key ? event.total : 0),
      onDownloadProgress: (event) => onProgress(event),
    })
    // A network that wants a sign-in answers every request with its own page.
    if (/html/i.test(String(response.headers['content-type']))) throw new AxiosError('foreign reply', AxiosError.ERR_NETWORK)
    return response
  } catch (error) {
    // A refusal in the body counts as a reply, whatever the HTTP status. A proxy has its own limit for uploads.
    const { response } = error as AxiosError
    if (response?.status === 413) return { ...response, data: { code: 1, msg: '上传的内容太大！' } }
    if (response && isRefusal(response.data)) return response
    throw error
  } finally {
    end()
    if (leaving && !ask) pending.progress = ''
    leaving?.removeEventListener('abort', end)
  }
}

/** Sends a request until it is answered. Only a write that the person waits for is sent without end. */
async function untilAnswered(config: AxiosRequestConfig, key?: string, isRepeated = false): Promise<AxiosResponse> {
  const leaving = waiting.signal
  const isPatient = !!key && !config.background
  const hasTime = isReachable || config.isPersistent
  const silence = hasTime || isPatient ? (config.maxSilence ?? maxSilence[key ? 'write' : 'read']) : maxSilence.whileUnreachable
  const first = config.maxSilence ?? firstSilence
  const end = Date.now() + 3 * silence
  const limits = { ask: Math.min(silence, first), send: Math.min(silence, first) }
  for (let tries = 1; ; tries++) {
    let step: keyof typeof limits = key && (isRepeated || tries > 1) ? 'ask' : 'send'
    try {
      // The server may have carried it out already. A large body is sent again only if it has not.
      const asked = step === 'ask' ? await attempt(config, limits.ask, key, 1) : undefined
      step = 'send'
      const isKnown = asked && asked.data?.msg !== unknownWrite
      const response = isKnown ? asked : await attempt(config, limits.send, key, undefined, asked?.data.received)
      if (!config.background) pending.isCutOff = false
      return response
    } catch (error) {
      if (isCancel(error)) limits[step] = Math.min(silence, limits[step] + first)
      const isCutOff = (error as AxiosError).code === AxiosError.ERR_NETWORK
      if (!config.background) pending.isCutOff = isCutOff
      const most = (isCutOff && config.triesWhenCutOff) || maxTries
      const isOver = !isPatient && (!hasTime || tries >= most || Date.now() >= end)
      if (isOver || (!config.background && leaving.aborted)) throw error
      await pause(pauses[tries - 1] ?? pauses.at(-1)!, leaving)
      if (!config.background && leaving.aborted) throw error
    }
  }
}

/** Requests about the session itself, which nobody has to sign in again for. */
const sessionEndpoints: EndpointName[] = ['testtoken', 'user/logout']

/** Sends a request, and again when its session had ended and the same person has signed in once more. */
async function sendAs(endpoint: EndpointName, config: AxiosRequestConfig, write?: Write): Promise<AxiosResponse> {
  const { token } = common
  const response = await untilAnswered({ method: 'POST', url: endpoint, ...config }, write?.key, write?.isRepeated)
  isReachable = true
  if (!token || response.data?.msg !== signInExpired || sessionEndpoints.includes(endpoint)) return response
  // Who declined is asked again only when he saves.
  const isDeclined = token === expiredToken && !(write && !config.background)
  if (common.token !== token || (!isDeclined && (await whileFree(config, expiry.signInAgain))))
    return sendAs(endpoint, config, write)
  expiredToken = token
  return response
}

/** Takes the spinner away while the person is asked something. */
const whileFree = <T>({ background }: AxiosRequestConfig, ask: () => Promise<T>): Promise<T> =>
  background ? ask() : whileCounted(-1, ask)

export const failures = {
  unreachable: '尝试连接服务器时发生错误，请排查网络连接是否正常！',
  left: '还没有收到服务器的答复。可以再试一次，不会重复保存。',
}
let unreachableReported = false

/** Shows one message for requests that fail together, and a new one when the person tries again. A failure in the background is always said. */
function reportFailure({ background, silent }: AxiosRequestConfig, isLeft: boolean, isWrite: boolean) {
  if (silent || (isLeft && !isWrite) || (!background && unreachableReported)) return
  if (!background) unreachableReported = true
  report.error(isLeft ? failures.left : failures.unreachable)
}

/** Sends a request and returns the reply, also if it is a refusal. The server carries out a write only once. */
export async function send(endpoint: EndpointName, config: AxiosRequestConfig, isWrite = false): Promise<AxiosResponse> {
  const { background, data, content = data, params } = config
  const leaving = waiting.signal
  const isLeft = () => !background && (leaving.aborted || (isWrite && isStepLeft))
  if (!background && !pending.requests++) unreachableReported = false
  const write = isWrite ? await beginWrite(common.userID, endpoint, content, params, background) : undefined
  try {
    if (isLeft()) throw new CanceledError()
    const response = await sendAs(endpoint, config, write)
    if (write) forgetOvertaken(write, !!background)
    if (isServerError(response.data)) report.error(response.data.msg)
    return response
  } catch (error) {
    if (write) keepUnanswered(write)
    reportFailure(config, isLeft(), isWrite)
    throw error
  } finally {
    if (!background && !leaving.aborted) pending.requests--
  }
}
