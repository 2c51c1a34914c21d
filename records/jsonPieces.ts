import { JsonScanner } from './jsonScanner'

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
  /** the base64 in blocks of a few megabytes, each of which can be decoded alone */
  blocks: AsyncIterable<string>
}

/** Stores a medium. Returns undefined for base64 that it can't decode. */
export type StoreMedium<Stored> = (medium: EmbeddedMedium) => Promise<Stored | undefined>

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
const blockLength = 2 ** 22

const unescape = (written: string): string => (written.includes('\\') ? JSON.parse(`"${written}"`) : written)

/** Some writers break base64 into lines. A pattern would take many times as long to find that out. */
function withoutSpaces(text: string) {
  for (const space of ' \n\r\t\f') if (text.includes(space)) text = text.split(space).join('')
  return text
}

/** Indentation can be most of a text. The line break stays, so that no tokens are joined and no broken string is mended. */
const withoutIndentation = (text: string) => (text.includes('\n') ? text.replace(/\r?\n[ \t]*/g, '\n') : text)

/** Yields base64, which comes as its start and the rest in pieces, in blocks of whole groups of four characters. */
async function* blocksOf(start: string, rest: () => Promise<string | undefined>) {
  let block = ''
  for (let piece: string | undefined = start; piece !== undefined; piece = await rest()) {
    block += withoutSpaces(piece)
    if (block.length <= blockLength) continue
    yield block.slice(0, blockLength)
    block = block.slice(blockLength)
  }
  yield block
}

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
    const pieces = this.scanner.takeString()
    let length = 0
    const nextPiece = async () => {
      const { value, done } = await pieces.next()
      if (done) return undefined
      this.check('mediumLength', (length += value.length))
      return unescape(value)
    }
    let url = ''
    for (let piece; url.length <= maxStartLength && (piece = await nextPiece()) !== undefined;) url += piece
    const [start = '', type = ''] = dataUrlStart.exec(url.slice(0, maxStartLength)) ?? []
    const isEmpty = url === start
    this.addPlain(isEmpty ? '""' : 'true')
    if (isEmpty) return undefined

    this.check('media', ++this.totals.media)
    const stored = start ? await this.store({ type, blocks: blocksOf(url.slice(start.length), nextPiece) }) : undefined
    // This skips the rest of a medium that could not be stored.
    while ((await nextPiece()) !== undefined);
    return stored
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
