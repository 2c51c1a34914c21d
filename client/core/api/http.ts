import {
  type AxiosRequestConfig,
  type AxiosResponse,
  create,
  type InternalAxiosRequestConfig,
  isAxiosError,
  isCancel,
} from 'axios'
import { reactive } from 'vue'
import type { EndpointName } from '../../../records/endpoints'
import type { ServerReply } from '../../../records/record'
import { signInExpired } from '../../../records/user'
import { common } from '../common'
import { report } from '../report'

/** Keys without a value are left out of the URL. */
type Query = Record<string, string | number | boolean | null | undefined>

/** The number of pending requests. The window shows a spinner while there are any. */
export const pending = reactive({ requests: 0 })

/** Conditions of a list read, as typed: an empty text or null sets none, a range of dates is a pair. */
export type Filter<Key extends string> = { [K in Key]?: unknown }

/** Fields of a multipart form, numbers also as the digits typed. */
export type Fields<Key extends string> = Record<Key, string | number>

declare module 'axios' {
  interface AxiosRequestConfig {
    /** a network failure of this request, or the refusal of a read, shows no message */
    silent?: true
  }
}

export const http = create()

let waiting = new AbortController()

/** Ends all pending requests to a server that doesn't answer. Until it does, further ones wait only for a short time. */
export function stopWaiting() {
  waiting.abort()
  waiting = new AbortController()
  http.defaults.timeout = 3000
}

http.interceptors.request.use((config) => {
  config.baseURL = common.serverPath
  config.signal ??= waiting.signal
  // An upload may take long, also as the first request after the server has come back.
  if (config.data instanceof FormData) config.timeout = 0
  addCredentials(config)
  if (!pending.requests) unreachableReported = false
  pending.requests++
  return config
})

http.interceptors.response.use(handleResponse, (error) => {
  // A refusal in the body counts as a reply, whatever the HTTP status.
  if (isRefusal(error.response?.data)) return handleResponse(error.response)
  finishRequest()
  if (!isCancel(error) && !error.config?.silent) reportUnreachable()
  throw error
})

function addCredentials(config: InternalAxiosRequestConfig) {
  const signedIn = common.token && common.userID
  const token = signedIn ? common.token : localStorage.getItem('Token')
  const id = signedIn ? common.userID : localStorage.getItem('ID')
  if (!token || !id) return
  // The Android web view drops custom headers on some devices.
  if (/Android/.test(navigator.userAgent) && /WebView/.test(navigator.userAgent)) config.params = { ...config.params, token, id }
  else config.headers.set({ Token: token, ID: String(id) })
}

function finishRequest() {
  pending.requests--
}

/** Awaits a request without showing the spinner, for saves in the background. */
export async function withoutSpinner<T>(reply: Promise<T>): Promise<T> {
  pending.requests--
  try {
    return await reply
  } finally {
    pending.requests++
  }
}

/** Shows the spinner during slow work on the device. */
export async function withSpinner<T>(work: Promise<T>): Promise<T> {
  pending.requests++
  try {
    return await work
  } finally {
    finishRequest()
  }
}

let unreachableReported = false

/** Shows one message for requests that fail together, and a new one when the user tries again. */
function reportUnreachable() {
  if (!unreachableReported) report.error('尝试连接服务器时发生错误，请排查网络连接是否正常！')
  unreachableReported = true
}

let expiredToken = ''

/** Returns whether the server has refused the current sign-in. */
export const isSignInExpired = () => !!common.token && common.token === expiredToken

function handleResponse(response: AxiosResponse) {
  finishRequest()
  if (response.data?.msg === signInExpired) expiredToken = common.token
  http.defaults.timeout = 0
  if (isServerError(response.data)) report.error(response.data.msg)
  return response
}

/** Returns the body of the reply, even if it is a refusal. */
export async function post<T>(endpoint: EndpointName, body?: unknown, query?: Query, config?: AxiosRequestConfig): Promise<T> {
  return (await http.post<T>(endpoint, body, { ...config, params: query })).data
}

/** Sends a change and returns the reply, whose `code` says whether it succeeded. A FormData body is sent as a multipart form. */
export const write = <More = unknown>(endpoint: EndpointName, body?: unknown, query?: Query) =>
  post<ServerReply & Partial<More>>(endpoint, body, query)

/** A refusal of the server, with its reason. It has been shown by the time it is thrown, unless the request was silent. */
export class Refused extends Error {
  declare cause?: ServerReply
}

/** Returns whether an error is a refusal or a network failure, which this module shows to the user itself. */
export const isReported = (error: unknown) => error instanceof Refused || isAxiosError(error)

export const isRefusal = (reply: unknown): reply is ServerReply =>
  typeof reply === 'object' && reply !== null && 'code' in reply && Number(reply.code) !== 0

export const isServerError = (reply?: ServerReply) => String(reply?.code) === '50000'

function throwRefusal(reply: ServerReply, silent = isServerError(reply)): never {
  if (!silent) report.error(reply.msg || '读取失败！')
  throw new Refused(reply.msg, { cause: reply })
}

/** Returns the reply. A refusal is shown and thrown instead, so that no caller takes it for a record. */
export const throwIfRefused = <T>(reply: T | ServerReply, silent?: true): T =>
  isRefusal(reply) ? throwRefusal(reply, silent) : (reply as T)

/** Reads a list. A refusal is shown and thrown. */
export async function list<T>(endpoint: EndpointName, body?: unknown, query?: Query, config?: AxiosRequestConfig): Promise<T[]> {
  const reply = await post<T[] | ServerReply>(endpoint, body, query, config)
  return Array.isArray(reply) ? reply : throwRefusal(reply, config?.silent)
}

/** Reads a list that a screen can do without: after a refusal or a network failure it is empty, and nothing is shown. */
export async function optionalList<T>(endpoint: EndpointName, body?: unknown): Promise<T[]> {
  const reply = await withoutSpinner(post<T[] | ServerReply>(endpoint, body, undefined, { silent: true })).catch(() => [])
  return Array.isArray(reply) ? reply : []
}

/** Reads one record. A refusal is shown and thrown. */
export const read = async <T>(endpoint: EndpointName, body?: unknown, query?: Query, config?: AxiosRequestConfig) =>
  throwIfRefused(await post<T | ServerReply>(endpoint, body, query, config), config?.silent)

/** Reads one record, or returns undefined if there is none. */
export const find = async <T>(endpoint: EndpointName, body?: unknown, query?: Query) =>
  (await read<T | undefined>(endpoint, body, query)) || undefined

/** Reads a reply as a blob without parsing it, such as the many megabytes of a lesson file. */
export async function download(endpoint: EndpointName, body?: unknown, query?: Query, failure = ''): Promise<Blob> {
  const file = await post<Blob>(endpoint, body, query, { responseType: 'blob' })
  // A refusal also arrives as a blob, so small ones are parsed.
  const reply = file.size < 1000 ? JSON.parse((await file.text()) || 'null') : null
  return isRefusal(reply) ? throwRefusal({ ...reply, msg: failure + (reply.msg ?? '') }, false) : file
}

type FormValue = string | number | Blob

/** Builds a multipart form. Fields without a value are left out, and a list becomes one entry for each member. */
export function form(fields: Record<string, FormValue | readonly FormValue[] | null | undefined>): FormData {
  const data = new FormData()
  for (const [key, value] of Object.entries(fields)) {
    for (const entry of [value ?? []].flat()) data.append(key, entry instanceof Blob ? entry : String(entry))
  }
  return data
}
