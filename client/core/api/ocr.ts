import type { ServerReply } from '../../../records/record'
import { report } from '../report'
import { isServerError, write } from './http'

/** The lines recognised, or why there are none. */
type OcrReply = Omit<ServerReply, 'msg'> & { msg?: string | { words_result?: { words: string }[] } }

/** The question that is being answered. */
type Asked = { lid: number; itemid: number }

/** `picture`: a PNG file as percent-encoded base64 text. */
export const getOcrtxt = (picture: string, asked?: Asked) => write('ocr/gettxt', picture, asked) as Promise<OcrReply>

/** Returns the lines in a PNG data URL, joined by two spaces. After a failure, which is shown, it returns undefined. */
export async function recogniseText(dataUrl: string, asked?: Asked): Promise<string | undefined> {
  const reply = await getOcrtxt(encodeURIComponent(dataUrl.slice(dataUrl.indexOf(',') + 1)), asked).catch(() => undefined)
  if (!reply || isServerError(reply as ServerReply)) return undefined
  const { msg = '' } = reply
  const lines = typeof msg === 'string' ? undefined : msg?.words_result
  if (lines)
    return lines
      .map(({ words }) => words)
      .join('  ')
      .trim()
  report.error(`文字识别失败！${typeof msg === 'string' ? msg : ''}`)
}
