import { JSONParser, TokenType } from '@streamparser/json'

/*
 * Lesson files and scene files are JSON with embedded media: every field whose name contains "filecontent" holds a data
 * URL, or nothing. Browser and server both read them here, as a stream, so that only one medium at a time is in memory.
 */

type Fields = Record<string, unknown>

export const isContentField = (field: string) => field.includes('filecontent')

/** Where a medium is embedded. */
export interface MediumPlace {
  /** the content field */
  field: string
  /** the records around the field, the outermost first; they are complete only when the whole file has been read */
  records: Fields[]
}

export interface EmbeddedMedium extends MediumPlace {
  /** the media type without its parameters */
  type: string
  base64: string
}

export interface JsonLimits {
  /** the bytes of one value, which in practice is a medium in base64 */
  valueBytes: number
  /** the characters of the JSON without its media */
  textLength: number
  /** objects and arrays */
  nodes: number
  media: number
}
const unlimited: JsonLimits = { valueBytes: Infinity, textLength: Infinity, nodes: Infinity, media: Infinity }

export class JsonTooLarge extends Error {}
/** The error for a content field that holds no readable medium. Its message tells the user which one. */
export class UnreadableMedium extends Error {}

const slotLabels: Record<string, string> = { Pic: '图片或视频', Au: '声音', Vt: '字幕' }
const maxTitleLength = 20

/** Returns the words by which a user finds a medium: “春天 › 第一页 › 小草”的声音. */
export function describeMedium({ field, records }: MediumPlace) {
  const titles = records.flatMap(({ Title }) => (Title && typeof Title === 'string' ? Title.slice(0, maxTitleLength) : []))
  return `“${titles.join(' › ')}”的${slotLabels[field.split('filecontent')[0]!] ?? '文件'}`
}

/** Matches a data URL up to its data. The parameters may hold spaces and commas: `video/webm; codecs=vp8,opus`. */
const dataUrlStart = /^data:\s*([^;,\s]*).*?;\s*base64,/i
const maxStartLength = 300
/** Lists and records around a medium that are noted. A variant of an element's sound has eight. */
const maxNesting = 10

/**
 * Parses JSON from chunks of UTF-8. Each embedded medium is passed to `store`, whose result takes its place in the record;
 * `store` returns undefined for base64 that it can't decode. A content field without a medium becomes ''. Throws a
 * SyntaxError for anything but one JSON value, `UnreadableMedium`, or `JsonTooLarge`.
 */
export async function readJsonWithMedia(
  chunks: AsyncIterable<Uint8Array>,
  store: (medium: EmbeddedMedium) => unknown,
  limits = unlimited,
): Promise<unknown> {
  const parser = new JSONParser({ stringBufferSize: 2 ** 16, numberBufferSize: 2 ** 16 })
  const totals: JsonLimits = { valueBytes: 0, textLength: 0, nodes: 0, media: 0 }
  /** The parser can't wait for `store`, so the media of a chunk are collected and stored after it. */
  const found: EmbeddedMedium[] = []
  let unreadable: MediumPlace | undefined
  let json: unknown

  parser.onToken = ({ token, value }) => {
    totals.valueBytes = 0
    totals.textLength += typeof value === 'string' ? value.length : 1
    if (token === TokenType.LEFT_BRACE || token === TokenType.LEFT_BRACKET) totals.nodes++
  }
  parser.onValue = ({ value, key: field, parent, stack }) => {
    if (!parent) json = value
    if (typeof field !== 'string' || !isContentField(field)) return
    ;(parent as Fields)[field] = ''
    if (value === '' || value === null) return
    const around = [...stack.slice(-maxNesting).map((level) => level.value), parent]
    const place = { field, records: around.filter((record) => record && !Array.isArray(record)) as Fields[] }
    const url = typeof value === 'string' ? value : ''
    const [start, type = ''] = dataUrlStart.exec(url.slice(0, maxStartLength)) ?? []
    totals.textLength -= url.length
    totals.media++
    if (!start) unreadable ??= place
    else if (url.length > start.length) found.push({ ...place, type, base64: url.slice(start.length) })
  }
  parser.onError = (cause) => {
    throw new SyntaxError(cause.message, { cause })
  }

  for await (const chunk of chunks) {
    totals.valueBytes += chunk.length
    parser.write(chunk)
    if (Object.entries(totals).some(([name, total]) => total > limits[name as keyof JsonLimits])) throw new JsonTooLarge()
    for (const medium of found.splice(0)) {
      const stored = await store(medium)
      if (stored === undefined) unreadable ??= medium
      medium.records.at(-1)![medium.field] = stored
    }
  }
  if (!parser.isEnded) parser.end()
  if (json === undefined) throw new SyntaxError('The file is empty.')
  // The error waits until here, because a record's title may follow its media.
  if (unreadable) throw new UnreadableMedium(`${describeMedium(unreadable)}无法读取！`)
  return json
}
