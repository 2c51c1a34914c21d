import {
  type AxiosRequestConfig,
  type AxiosResponse,
  create,
  type InternalAxiosRequestConfig,
  isAxiosError,
  isCancel,
} from 'axios'
import { computed, reactive } from 'vue'
import type { ServerReply } from '../../../records/record'
import { common } from '../common'
import { report } from '../report'

/** Keys without a value are left out of the address. */
type Query = Record<string, string | number | boolean | null | undefined>

/** Requests that wait for their answer, and the bytes of uploads among them; the window shows one overlay while there are any. */
export const waiting = reactive({ requests: 0, sent: 0, size: 0 })

/** How much of the running uploads has been sent, in percent. */
export const uploaded = computed(() => Math.round((100 * waiting.sent) / (waiting.size || 1)))

/** Conditions of a list read, as typed: an empty text or null sets none, a range of dates is a pair. */
export type Filter<Key extends string> = { [K in Key]?: unknown }

/** Fields of a multipart form, numbers also as the digits typed. */
export type Fields<Key extends string> = Record<Key, string | number>

declare module 'axios' {
  interface AxiosRequestConfig {
    /** nobody waits for the answer: that there is none is not told */
    unheard?: boolean
  }
}

export const http = create()

http.interceptors.request.use((config) => {
  config.baseURL = common.serverPath
  identify(config)
  if (config.data instanceof FormData) countUpload(config)
  if (!waiting.requests) unreachable = false
  waiting.requests++
  return config
})

http.interceptors.response.use(hear, (error) => {
  // An envelope is an answer, whatever the status that brings it.
  if (isRefusal(error.response?.data)) return hear(error.response)
  settle()
  if (!isCancel(error) && !error.config?.unheard) tellUnreachable()
  throw error
})

function identify(config: InternalAxiosRequestConfig) {
  const signedIn = common.token && common.userID
  const token = signedIn ? common.token : localStorage.getItem('Token')
  const id = signedIn ? common.userID : localStorage.getItem('ID')
  if (!token || !id) return
  // The Android web view drops headers of its own making on some devices.
  if (/Android/.test(navigator.userAgent) && /WebView/.test(navigator.userAgent)) config.params = { ...config.params, token, id }
  else config.headers.set({ Token: token, ID: String(id) })
}

function countUpload(config: InternalAxiosRequestConfig) {
  const counted = { sent: 0, size: 0 }
  config.onUploadProgress = ({ loaded, total = loaded }) => {
    waiting.sent += loaded - counted.sent
    waiting.size += total - counted.size
    Object.assign(counted, { sent: loaded, size: total })
  }
}

function settle() {
  waiting.requests--
  if (!waiting.requests) Object.assign(waiting, { sent: 0, size: 0 })
}

/** Waits for a request without the window's sign of waiting, for what is saved while the hand moves on. */
export async function withoutSpinner<T>(reply: Promise<T>): Promise<T> {
  waiting.requests--
  try {
    return await reply
  } finally {
    waiting.requests++
  }
}

/** Shows the same sign while the device itself takes its time. */
export async function withSpinner<T>(work: Promise<T>): Promise<T> {
  waiting.requests++
  try {
    return await work
  } finally {
    settle()
  }
}

let unreachable = false

/** Requests that fail together are told of once; whoever tries again hears it again. */
function tellUnreachable() {
  if (!unreachable) report.error('尝试连接服务器时发生错误，请排查网络连接是否正常！')
  unreachable = true
}

function hear(response: AxiosResponse) {
  settle()
  if (isFault(response.data)) report.error(response.data.msg)
  return response
}

/** The bare answer, refusals included. */
export async function post<T>(endpoint: string, body?: unknown, query?: Query, config?: AxiosRequestConfig): Promise<T> {
  return (await http.post<T>(endpoint, body, { ...config, params: query })).data
}

/** A write: the server answers whether it was done. A FormData body travels as a multipart form. */
export const write = <More = unknown>(endpoint: string, body?: unknown, query?: Query) =>
  post<ServerReply & Partial<More>>(endpoint, body, query)

/** A refusal of the server, with its reason. It has been shown by the time it is thrown. */
export class Refused extends Error {}

/** What the server refused or never answered: that has been told by the time it is thrown. */
export const isReported = (error: unknown) => error instanceof Refused || isAxiosError(error)

export const isRefusal = (reply: unknown): reply is ServerReply =>
  typeof reply === 'object' && reply !== null && 'code' in reply && Number(reply.code) !== 0

const isFault = (reply?: ServerReply) => String(reply?.code) === '50000'

function refuse(reply: ServerReply, shown = isFault(reply)): never {
  if (!shown) report.error(reply.msg || '读取失败！')
  throw new Refused(reply.msg)
}

/** What was read, unless the server answered a refusal in its place: that is shown and thrown, so nobody takes it for a record. */
export const granted = <T>(reply: T | ServerReply): T => (isRefusal(reply) ? refuse(reply) : (reply as T))

/** A list read. */
export async function list<T>(endpoint: string, body?: unknown, query?: Query, config?: AxiosRequestConfig): Promise<T[]> {
  const reply = await post<T[] | ServerReply>(endpoint, body, query, config)
  return Array.isArray(reply) ? reply : refuse(reply)
}

/** A read of one record. */
export const read = async <T>(endpoint: string, body?: unknown, query?: Query, config?: AxiosRequestConfig) =>
  granted(await post<T | ServerReply>(endpoint, body, query, config))

/** A read of a record that need not be there. */
export const find = async <T>(endpoint: string, body?: unknown, query?: Query) =>
  (await read<T | undefined>(endpoint, body, query)) || undefined

/** A read of a document that is kept as it comes, such as the many megabytes of a lesson file. */
export async function download(endpoint: string, body?: unknown, query?: Query): Promise<Blob> {
  const file = await post<Blob>(endpoint, body, query, { responseType: 'blob' })
  // A refusal comes as a file here too, but as a small one.
  const reply = file.size < 1000 ? JSON.parse((await file.text()) || 'null') : null
  return isRefusal(reply) ? refuse(reply, false) : file
}

type Part = string | number | Blob

/** A multipart form. Fields without a value are left out, a list becomes one entry for each of its members. */
export function form(fields: Record<string, Part | readonly Part[] | null | undefined>): FormData {
  const data = new FormData()
  for (const [key, value] of Object.entries(fields)) {
    for (const part of [value ?? []].flat()) data.append(key, part instanceof Blob ? part : String(part))
  }
  return data
}
