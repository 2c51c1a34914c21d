import { create, isCancel } from 'axios'
import { reactive } from 'vue'
import type { ServerReply } from '../../../records/record'
import { common } from '../common'
import { report } from '../report'

type Query = Record<string, string | number | boolean | null | undefined>

/** Requests that wait for their answer; the window shows one overlay while there are any. */
export const waiting = reactive({ requests: 0 })

export const http = create()

http.interceptors.request.use((config) => {
  config.baseURL = common.serverPath
  const token = common.token || localStorage.getItem('Token')
  const id = common.userID || localStorage.getItem('ID')
  if (token && id) {
    // The Android web view drops headers of its own making on some devices.
    if (/Android/.test(navigator.userAgent) && /WebView/.test(navigator.userAgent))
      config.params = { ...config.params, token, id }
    else config.headers.set({ Token: token, ID: String(id) })
  }
  waiting.requests++
  return config
})

http.interceptors.response.use(
  (response) => {
    waiting.requests--
    if (String(response.data?.code) === '50000') report.error(response.data.msg)
    return response
  },
  (error) => {
    waiting.requests--
    if (!isCancel(error)) report.error('尝试连接服务器时发生错误，请排查网络连接是否正常！')
    throw error
  },
)

/** A refusal of the server, with its reason. It has been shown by the time it is thrown. */
export class Refused extends Error {}

async function post<T>(endpoint: string, body?: unknown, query?: Query): Promise<T> {
  return (await http.post<T>(endpoint, body, { params: query })).data
}

/** A write: the server answers whether it was done. A FormData body travels as a multipart form. */
export const write = <More = unknown>(endpoint: string, body?: unknown, query?: Query) =>
  post<ServerReply & Partial<More>>(endpoint, body, query)

const isRefusal = (reply: unknown): reply is ServerReply =>
  typeof reply === 'object' && reply !== null && 'code' in reply && Number(reply.code) !== 0

function refuse(reply: ServerReply): never {
  if (String(reply.code) !== '50000') report.error(reply.msg || '读取失败！')
  throw new Refused(reply.msg)
}

/** A list read. A refusal comes as an envelope in place of the list: it is shown and thrown, so no screen takes it for rows. */
export async function list<T>(endpoint: string, body?: unknown, query?: Query): Promise<T[]> {
  const reply = await post<T[] | ServerReply>(endpoint, body, query)
  return Array.isArray(reply) ? reply : refuse(reply)
}

/** A read of one record; empty where there is none. */
export async function read<T>(endpoint: string, body?: unknown, query?: Query): Promise<T> {
  const reply = await post<T | ServerReply>(endpoint, body, query)
  return isRefusal(reply) ? refuse(reply) : (reply as T)
}

/** The fields of a multipart form. A list becomes one entry for each of its members. */
export function form(fields: Record<string, string | number | Blob | readonly Blob[]>): FormData {
  const data = new FormData()
  for (const [key, value] of Object.entries(fields)) {
    for (const part of Array.isArray(value) ? value : [value]) data.append(key, part instanceof Blob ? part : String(part))
  }
  return data
}
