const bytesOf = (text: string) => new TextEncoder().encode(text)
const [quote, backslash, colon, space, objectStart, objectEnd, arrayStart] = bytesOf('"\\: {}[')

/** The length of the longest escape, `\uXXXX`. */
const maxEscapeLength = 6
const maxPlainStringLength = 200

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

/**
 * A cursor in JSON text that arrives as chunks of UTF-8. Each span is decoded by itself, because base64 that is decoded
 * together with one Chinese character takes twice the memory and time.
 */
export class JsonScanner {
  private readonly decoder = new TextDecoder('utf-8', { fatal: true })
  private readonly marker: Uint8Array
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
    const rest = this.bytes
    this.bytes = rest.length ? new Uint8Array(rest.length + chunk.length) : chunk
    if (rest.length) {
      this.bytes.set(rest)
      this.bytes.set(chunk, rest.length)
    }
    return true
  }

  /** Decodes the next span of the text; without one, checks that the text doesn't end inside a character. */
  private decode(span?: Uint8Array) {
    try {
      return this.decoder.decode(span, { stream: !!span })
    } catch (cause) {
      throw new SyntaxError('The text is not UTF-8.', { cause })
    }
  }

  /** Returns the next bytes as text, and moves past them. */
  private take(length: number) {
    if (!length) return ''
    const span = this.bytes.subarray(0, length)
    this.bytes = this.bytes.subarray(length)
    return this.decode(span)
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

  /** Takes the string at the cursor, and yields the text between its quotes as it is written, in pieces that cut no escape. */
  async *takeString() {
    this.takeNext()
    do {
      const { bytes } = this
      let end = bytes.indexOf(quote!)
      while (end >= 0 && isEscaped(bytes, end)) end = bytes.indexOf(quote!, end + 1)
      if (end >= 0) {
        yield this.take(end + 1).slice(0, -1)
        return
      }
      const tail = Math.max(0, bytes.length - maxEscapeLength)
      const escape = tail + bytes.subarray(tail).lastIndexOf(backslash!)
      yield this.take(escape >= tail && !isEscaped(bytes, escape) ? escape : bytes.length)
    } while (await this.readChunk())
    throw new SyntaxError('A string has no end.')
  }
}
