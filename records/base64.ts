/*
 * Base64 as bytes of ASCII. Strings would take new memory for every step, and that takes most of the time of a large file.
 * Everything here works in place.
 */

const notBase64 = 64
const valueOf = new Uint8Array(256).fill(notBase64)
const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'
for (let value = 0; value < alphabet.length; value++) valueOf[alphabet.charCodeAt(value)] = value

/** Returns the offset of the first byte that is no base64, from an offset on. Four bytes are looked up at a time. */
function endOfBase64(part: Uint8Array, from: number) {
  let at = from
  while (
    at + 4 <= part.length &&
    !((valueOf[part[at]!]! | valueOf[part[at + 1]!]! | valueOf[part[at + 2]!]! | valueOf[part[at + 3]!]!) & notBase64)
  )
    at += 4
  while (at < part.length && valueOf[part[at]!] !== notBase64) at++
  return at
}

const [padding] = new TextEncoder().encode('=')
const spaces = new Set(new TextEncoder().encode(' \n\r\t\f'))

/** Checks base64 that comes in parts. Some writers break it into lines. */
export class Base64Check {
  private length = 0
  private paddings = 0
  private paddingStart = Infinity
  private hasOthers = false

  /** Returns the next part without white space. */
  add(part: Uint8Array) {
    let end = endOfBase64(part, 0)
    for (let at = end; at < part.length; at++) {
      const byte = part[at]!
      if (valueOf[byte] === notBase64) {
        if (spaces.has(byte)) continue
        if (byte !== padding) this.hasOthers = true
        this.paddingStart = Math.min(this.paddingStart, this.length + end)
        this.paddings++
      }
      part[end++] = byte
    }
    this.length += end
    return part.subarray(0, end)
  }

  /** Returns whether all parts together are base64 that a browser can decode. */
  isValid() {
    const { length, paddings } = this
    if (this.hasOthers) return false
    return paddings ? paddings < 3 && this.paddingStart + paddings === length && length % 4 === 0 : length % 4 !== 1
  }
}

/** Decodes valid base64 that comes in parts. */
export class Base64Decoder {
  private bits = 0
  private bitCount = 0

  /** Returns the bytes of the next part, which overwrite it. */
  decode<Memory extends ArrayBufferLike>(part: Uint8Array<Memory>) {
    let { bits, bitCount } = this
    let end = 0
    for (let at = 0; at < part.length; at++) {
      // Nearly all of a medium is decoded here, in whole groups of four.
      const groupsEnd = bitCount ? 0 : part.length - 3
      for (; at < groupsEnd; at += 4) {
        const a = valueOf[part[at]!]!
        const b = valueOf[part[at + 1]!]!
        const c = valueOf[part[at + 2]!]!
        const d = valueOf[part[at + 3]!]!
        if ((a | b | c | d) & notBase64) break
        part[end] = (a << 2) | (b >> 4)
        part[end + 1] = (b << 4) | (c >> 2)
        part[end + 2] = (c << 6) | d
        end += 3
      }
      const value = at < part.length ? valueOf[part[at]!]! : notBase64
      if (value === notBase64) break
      bits = (bits << 6) | value
      bitCount += 6
      if (bitCount < 8) continue
      bitCount -= 8
      part[end++] = bits >> bitCount
    }
    Object.assign(this, { bits, bitCount })
    return part.subarray(0, end)
  }
}
