import { type AxiosRequestConfig, isAxiosError } from 'axios'
import type { EndpointName } from '../../../records/endpoints'
import type { ServerReply } from '../../../records/record'
import { common } from '../common'
import { report } from '../report'
import { isRefusal, isServerError, send, waitAsOne, whileCounted } from './send'
import { withStepKeys } from './writeKeys'

export { isRefusal, isServerError }

/** For calls that nobody waits for, see `AxiosRequestConfig`. */
export type Background = Pick<AxiosRequestConfig, 'background' | 'silent' | 'triesWhenCutOff'>

/** For an answer to be recognised. Without a network the child goes on, and isn't held at each word. */
export const recognition: Background = { background: true, silent: true, triesWhenCutOff: 3 }

/** Keys without a value are left out of the URL. */
type Query = Record<string, string | number | boolean | null | undefined>

/** Conditions of a list read, as typed: an empty text or null sets none, a range of dates is a pair. */
export type Filter<Key extends string> = { [K in Key]?: unknown }

/** Fields of a multipart form, numbers also as the digits typed. */
export type Fields<Key extends string> = Record<Key, string | number>

/** Shows the spinner during slow work on the device. */
export const withSpinner = <T>(work: Promise<T>): Promise<T> => whileCounted(1, () => work)

/**
 * Does what is one step to the person although it takes several writes, the first of them to `endpoint`. Whoever stops waiting
 * may do it again: what is stored already is found, and only the rest is carried out. `content` is what the person has chosen,
 * since what the page makes of it may change meanwhile.
 */
export const inOneStep = <T>(endpoint: EndpointName, content: Parameters<typeof form>[0], work: () => Promise<T>): Promise<T> =>
  withSpinner(withStepKeys(common.userID, endpoint, form(content), () => waitAsOne(work)))

/** Returns the body of the reply, even if it is a refusal. */
export const post = async <T>(endpoint: EndpointName, body?: unknown, query?: Query, config?: AxiosRequestConfig): Promise<T> =>
  (await send(endpoint, { ...config, data: body, params: query })).data

/**
 * Sends a change and returns the reply, whose `code` says whether it succeeded. It is sent until it is answered, and carried
 * out once. A FormData body is sent as a multipart form.
 */
export const write = async <More = unknown>(
  endpoint: EndpointName,
  body?: unknown,
  query?: Query,
  config?: AxiosRequestConfig,
): Promise<ServerReply & Partial<More>> => (await send(endpoint, { ...config, data: body, params: query }, true)).data

/** A refusal of the server, with its reason. It has been shown by the time it is thrown, unless the request was silent. */
export class Refused extends Error {
  declare cause?: ServerReply
}

/** Returns whether an error is a refusal or a network failure, which this module shows to the user itself. */
export const isReported = (error: unknown) => error instanceof Refused || isAxiosError(error)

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
  const config = { silent: true, background: true } as const
  const reply = await post<T[] | ServerReply>(endpoint, body, undefined, config).catch(() => [])
  return Array.isArray(reply) ? reply : []
}

/** Reads one record. A refusal is shown and thrown. */
export const read = async <T>(endpoint: EndpointName, body?: unknown, query?: Query, config?: AxiosRequestConfig) =>
  throwIfRefused(await post<T | ServerReply>(endpoint, body, query, config), config?.silent)

/** Reads one record, or returns undefined if there is none. */
export const find = async <T>(endpoint: EndpointName, body?: unknown, query?: Query) =>
  (await read<T | undefined>(endpoint, body, query)) || undefined

/** The server collects the media of many lessons before it sends anything. */
const maxDownloadSilence = 60_000

/** Reads a reply as a blob without parsing it, such as the many megabytes of a lesson file. */
export async function download(endpoint: EndpointName, body?: unknown, query?: Query, failure = ''): Promise<Blob> {
  const file = await post<Blob>(endpoint, body, query, { responseType: 'blob', maxSilence: maxDownloadSilence })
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
