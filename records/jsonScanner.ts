const bytesOf = (text: string) => new TextEncoder().encode(text)
const [quote, backslash, unicode, questionMark, colon, space, objectStart, objectEnd, arrayStart] = bytesOf('"\\u?: {}[')

/** The character that each letter stands for after a backslash, or 0. */
const escapes = new Uint8Array(256)
for (const [i, letter] of bytesOf('"\\/bfnrt').entries()) escapes[letter] = bytesOf('"\\/\b\f\n\r\t')[i]!

const hexDigits = new Map<number | undefined, number>()
for (const digit of '0123456789abcdefABCDEF') hexDigits.set(digit.charCodeAt(0), Number.parseInt(digit, 16))

/** The length of the longest escape, `\uXXXX`. */
const maxEscapeLength = 6
const maxPlainStringLength = 200

export function joinBytes(first: Uint8Array, second: Uint8Array) {
  if (!first.length) return second
  const joined = new Uint8Array(first.length + second.length)
  joined.set(first)
  joined.set(second, first.length)
  return joined
}

/** Returns whether an odd number of backslashes stands before a byte. */
function isEscaped(bytes: Uint8Array, at: number) {
  let from = at
  while (bytes[from - 1] === backslash) from--
  return (at - from) % 2 === 1
}

/** Returns whether `:""` or `: ""` stands at an offset. */
function isEmptyValue(bytes: Uint8Array, at: number) {
  const value = at + (bytes[at + 1] === space ? 2 : 1)
  return bytes[at] === colon && bytes[value] === quote && bytes[value + 1] === quote
}

/** Returns the character of the escape `\uXXXX` whose digits start at an offset, or a question mark if it is not ASCII. */
function unicodeAt(span: Uint8Array, start: number) {
  let code = 0
  for (let at = start; at < start + 4; at++) code = code * 16 + (hexDigits.get(span[at]) ?? Number.NaN)
  if (Number.isNaN(code)) throw new SyntaxError('An escape is unknown.')
  return code < 0x80 ? code : questionMark!
}

/**
 * Replaces the escapes in a span of a string, in place, and returns what is left of it. The caller expects ASCII. Base64 can
 * have millions of escapes, which `JSON.parse` would take many times as long for.
 */
export function unescapeAscii(span: Uint8Array) {
  let end = span.indexOf(backslash!)
  if (end < 0) return span
  for (let at = end; at < span.length;) {
    let byte = escapes[span[at + 1]!]!
    if (span[at + 1] === unicode) {
      byte = unicodeAt(span, at + 2)
      at += maxEscapeLength
    } else if (byte) at += 2
    else throw new SyntaxError('An escape is unknown.')
    span[end++] = byte
    if (span[at] === backslash) continue
    const next = span.indexOf(backslash!, at)
    const plainEnd = next < 0 ? span.length : next
    span.copyWithin(end, at, plainEnd)
    end += plainEnd - at
    at = plainEnd
  }
  return span.subarray(0, end)
}

/**
 * A cursor in JSON text that arrives as chunks of UTF-8. Each span is decoded by itself, because base64 that is decoded
 * together with one Chinese character takes twice the memory and time.
 */
export class JsonScanner {
  private readonly decoder = new TextDecoder('utf-8', { fatal: true })
  private readonly marker: Uint8Array
  /** The decoder drops a byte order mark from the first bytes that it gets, so these must be the file's. */
  private hasDecoded = false
  /** what is left of the current chunk */
  private bytes: Uint8Array = new Uint8Array()

  /** `marker` is part of the keys that the caller wants to see. */
  constructor(
    private readonly chunks: AsyncIterator<Uint8Array>,
    marker: string,
  ) {
    this.marker = bytesOf(marker)
  }

  /** The next byte as a character, or '' at the end of the chunk. */
  get next() {
    return this.bytes.length ? String.fromCharCode(this.bytes[0]!) : ''
  }

  /** Adds the next chunk to what is left of this one. Returns false at the end of the file. */
  async readChunk() {
    const { value: chunk, done } = await this.chunks.next()
    if (done) {
      this.decode()
      return false
    }
    this.bytes = joinBytes(this.bytes, chunk)
    return true
  }

  /** Decodes the next span of the text; without one, checks that the text doesn't end inside a character. */
  private decode(span?: Uint8Array) {
    this.hasDecoded = true
    try {
      return this.decoder.decode(span, { stream: !!span })
    } catch (cause) {
      throw new SyntaxError('The text is not UTF-8.', { cause })
    }
  }

  /** Moves past the next bytes, and returns them. */
  private skip(length: number) {
    const span = this.bytes.subarray(0, length)
    this.bytes = this.bytes.subarray(length)
    return span
  }

  /** Returns the next bytes as text, and moves past them. Most calls are for one character, and decoding it takes ten times as long. */
  private take(length: number) {
    if (length === 1 && this.hasDecoded && this.bytes[0]! < 0x80) return String.fromCharCode(this.skip(1)[0]!)
    return length ? this.decode(this.skip(length)) : ''
  }

  /** Takes `next`. */
  takeNext() {
    return this.take(1)
  }

  /** Takes the white space and the colon after a string, at most to the end of the chunk. */
  takeKeyEnd() {
    const end = this.bytes.findIndex((byte) => byte > space! && byte !== colon)
    return this.take(end < 0 ? this.bytes.length : end)
  }

  /** Takes the text before the next brace, `[` or string that is not plain, at most to the end of the chunk. */
  takePlain() {
    const { bytes } = this
    let at = 0
    for (; at < bytes.length; at++) {
      const byte = bytes[at]
      if (byte === objectStart || byte === objectEnd || byte === arrayStart) break
      if (byte !== quote) continue
      const end = this.plainStringEnd(at)
      if (!end) break
      at = end
    }
    return this.take(at)
  }

  /**
   * Returns the offset of a string's closing quote if the string is plain: it is short and has no escapes, and it either lacks
   * the marker or is a key with the value `""`.
   */
  private plainStringEnd(start: number) {
    const { bytes, marker } = this
    const limit = Math.min(bytes.length, start + maxPlainStringLength)
    let isMarked = false
    for (let at = start + 1; at < limit && bytes[at] !== backslash; at++) {
      if (bytes[at] === quote) return !isMarked || isEmptyValue(bytes, at + 1) ? at : undefined
      if (bytes[at] === marker[0]) isMarked ||= this.isMarkerAt(at)
    }
    return undefined
  }

  private isMarkerAt(at: number) {
    let matched = 0
    while (matched < this.marker.length && this.bytes[at + matched] === this.marker[matched]) matched++
    return matched === this.marker.length
  }

  /**
   * Takes the string at the cursor, and yields the bytes between its quotes as they are written, in spans that cut no escape.
   * The caller may overwrite them.
   */
  async *takeStringBytes() {
    this.skip(1)
    do {
      const { bytes } = this
      let end = bytes.indexOf(quote!)
      while (end >= 0 && isEscaped(bytes, end)) end = bytes.indexOf(quote!, end + 1)
      if (end >= 0) {
        this.skip(end + 1)
        yield bytes.subarray(0, end)
        return
      }
      const tail = Math.max(0, bytes.length - maxEscapeLength)
      const escape = tail + bytes.subarray(tail).lastIndexOf(backslash!)
      yield this.skip(escape >= tail && !isEscaped(bytes, escape) ? escape : bytes.length)
    } while (await this.readChunk())
    throw new SyntaxError('A string has no end.')
  }

  /** The same as text. */
  async *takeString() {
    for await (const span of this.takeStringBytes()) yield this.decode(span)
  }
}
