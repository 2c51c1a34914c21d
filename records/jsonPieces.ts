import { Base64Check } from './base64'
import { joinBytes, JsonScanner, unescapeAscii } from './jsonScanner'

/*
 * This cuts a stream of JSON with embedded media into its objects and media, and `jsonWithMedia` puts them together again.
 * Only strings and braces are recognised here. `JSON.parse` reads and checks each piece later, in a fraction of the time that
 * a parser written in JavaScript needs.
 */

export const contentMarker = 'filecontent'
export const isContentField = (field: string) => field.includes(contentMarker)

/** One object of the JSON, or the top level. */
export interface JsonPiece<Stored> {
  /** the JSON text, in which `{"index":0}` stands for the first nested object, and `true` for a medium */
  text: string
  /** the number of objects around it; -1 for the top level */
  depth: number
  /** the content fields that may hold something, each with its stored medium if it has a readable one */
  contents: Map<string, Stored | undefined>
}

export interface EmbeddedMedium {
  /** the media type without its parameters */
  type: string
  /** the base64 as bytes of ASCII, in parts that may be overwritten and end anywhere; it may turn out to be invalid at its end */
  base64: AsyncIterable<Uint8Array>
}

/** Stores a medium, for which it has to read it to its end. */
export type StoreMedium<Stored> = (medium: EmbeddedMedium) => Promise<Stored>

export interface JsonLimits {
  /** the characters of one medium's data URL */
  mediumLength: number
  /** the characters of the JSON without its media and indentation */
  textLength: number
  /** the characters of one object without its long strings and nested objects; they are parsed in one go */
  objectLength: number
  /** the characters of a key; thousands of very long ones take `JSON.parse` many seconds */
  keyLength: number
  /** the strings that are long, have escapes or name a content field; each of them is read by itself, which is slow */
  specialStrings: number
  /** objects and arrays */
  nodes: number
  media: number
}

export class JsonTooLarge extends Error {}

/** Matches a data URL up to its data. The parameters may hold spaces and commas: `video/webm; codecs=vp8,opus`. */
const dataUrlStart = /^data:\s*([^;,\s]*).*?;\s*base64,/i
const maxStartLength = 300

const unescape = (written: string): string => (written.includes('\\') ? JSON.parse(`"${written}"`) : written)

/** Indentation can be most of a text. The line break stays, so that no tokens are joined and no broken string is mended. */
const withoutIndentation = (text: string) => (text.includes('\n') ? text.replace(/\r?\n[ \t]*/g, '\n') : text)

/** A piece whose end has not been read yet. */
type OpenPiece<Stored> = JsonPiece<Stored> & { plainLength: number; nestedCount: number }

class Cutter<Stored> {
  private readonly open: OpenPiece<Stored>[] = []
  private readonly totals = { textLength: 0, specialStrings: 0, nodes: 0, media: 0 }

  constructor(
    private readonly scanner: JsonScanner,
    private readonly store: StoreMedium<Stored>,
    private readonly limits?: JsonLimits,
  ) {}

  async *pieces() {
    const { scanner, open } = this
    this.openPiece()
    while (scanner.next || (await scanner.readChunk())) {
      this.addPlain(withoutIndentation(scanner.takePlain()))
      const { next } = scanner
      if (next === '"') await this.readString()
      else if (next) {
        if (next !== '}') this.check('nodes', ++this.totals.nodes)
        if (next === '{') this.openPiece()
        this.addPlain(scanner.takeNext())
        if (next === '}' && open.length > 1) yield this.closePiece()
      }
    }
    if (open.length > 1) throw new SyntaxError('An object has no end.')
    yield this.closePiece()
  }

  private get current() {
    return this.open.at(-1)!
  }

  private openPiece() {
    const parent = this.open.at(-1)
    if (parent) parent.text += JSON.stringify({ index: parent.nestedCount++ })
    this.open.push({ text: '', depth: this.open.length - 1, contents: new Map(), plainLength: 0, nestedCount: 0 })
  }

  private closePiece(): JsonPiece<Stored> {
    const { text, depth, contents } = this.open.pop()!
    return { text, depth, contents }
  }

  private check(limit: keyof JsonLimits, total: number) {
    if (this.limits && total > this.limits[limit]) throw new JsonTooLarge()
  }

  private add(text: string) {
    this.check('textLength', (this.totals.textLength += text.length))
    this.current.text += text
  }

  private addPlain(text: string) {
    this.check('objectLength', (this.current.plainLength += text.length))
    this.add(text)
  }

  /** Reads a string, and if it is the name of a content field, the medium after it. */
  private async readString() {
    const { scanner } = this
    this.check('specialStrings', ++this.totals.specialStrings)
    let written = ''
    this.addPlain('"')
    for await (const piece of scanner.takeString()) {
      this.add(piece)
      written += piece
    }
    this.addPlain('"')
    if (!(await this.readKeyEnd())) return
    this.check('keyLength', written.length)
    const field = unescape(written)
    if (!isContentField(field)) return

    const medium = scanner.next === '"' ? await this.readMedium() : undefined
    this.current.contents.set(field, medium)
  }

  /** Reads on from a string to the next token. Returns whether the string was a key. */
  private async readKeyEnd() {
    const { scanner } = this
    let isKey = false
    do {
      const keyEnd = scanner.takeKeyEnd()
      this.addPlain(keyEnd)
      isKey ||= keyEnd.includes(':')
    } while (!scanner.next && (await scanner.readChunk()))
    return isKey
  }

  /** Reads the string in a content field, and returns its stored medium if it has a readable one. */
  private async readMedium() {
    const spans = this.scanner.takeStringBytes()
    let length = 0
    const nextSpan = async () => {
      const { value, done } = await spans.next()
      if (done) return undefined
      this.check('mediumLength', (length += value.length))
      return unescapeAscii(value)
    }
    let first: Uint8Array = new Uint8Array()
    for (let span; first.length <= maxStartLength && (span = await nextSpan());) first = joinBytes(first, span)
    const [start = '', type = ''] = dataUrlStart.exec(String.fromCharCode(...first.subarray(0, maxStartLength))) ?? []
    const isEmpty = first.length === start.length
    this.addPlain(isEmpty ? '""' : 'true')
    if (isEmpty) return undefined

    this.check('media', ++this.totals.media)
    const check = new Base64Check()
    async function* base64() {
      for (let span: Uint8Array | undefined = first.subarray(start.length); span; span = await nextSpan()) yield check.add(span)
    }
    const stored = start ? await this.store({ type, base64: base64() }) : undefined
    // This skips a string that is no data URL.
    while (await nextSpan());
    return check.isValid() ? stored : undefined
  }
}

/**
 * Yields the objects in chunks of UTF-8, each after those nested in it, and at last the top level. Each medium is passed to
 * `store` while it is read. Throws a SyntaxError or `JsonTooLarge`.
 */
export async function* cutJson<Stored>(chunks: AsyncGenerator<Uint8Array>, store: StoreMedium<Stored>, limits?: JsonLimits) {
  try {
    yield* new Cutter(new JsonScanner(chunks, contentMarker), store, limits).pieces()
  } finally {
    await chunks.return(undefined)
  }
}
