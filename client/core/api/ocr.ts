import { unreadableCharacters } from '../../../records/handwriting'
import type { ServerReply } from '../../../records/record'
import { report } from '../report'
import { isServerError, recognition, withSpinner, write } from './http'
import { unlessLeft } from './send'

/** The lines recognised, or why there are none. */
type OcrReply = Omit<ServerReply, 'msg'> & { msg?: string | { words_result?: { words: string }[] } }

/**
 * `picture`: a PNG file as percent-encoded base64 text. `title`: what a child was asked to write. Nothing is lost without a reply,
 * so it is sent for a while only. Its key keeps a busy server from reading the same picture twice.
 */
export const getOcrtxt = (picture: string, title?: string) =>
  withSpinner(unlessLeft(write('ocr/gettxt', picture, { title }, recognition))) as Promise<OcrReply>

/**
 * Returns the lines in a PNG data URL, joined by two spaces. After a failure, which is shown, it returns undefined, and null where
 * the server can't judge whether they are the `title`.
 */
export async function recogniseText(dataUrl: string): Promise<string | undefined>
export async function recogniseText(dataUrl: string, title: string): Promise<string | null | undefined>
export async function recogniseText(dataUrl: string, title?: string) {
  const reply = await getOcrtxt(encodeURIComponent(dataUrl.slice(dataUrl.indexOf(',') + 1)), title).catch(() => undefined)
  if (!reply || isServerError(reply as ServerReply)) return undefined
  const { msg = '' } = reply
  if (msg === unreadableCharacters) return null
  const lines = typeof msg === 'string' ? undefined : msg?.words_result
  if (lines)
    return lines
      .map(({ words }) => words)
      .join('  ')
      .trim()
  report.error(`文字识别失败！${typeof msg === 'string' ? msg : ''}`)
}
