import type { Readable } from 'node:stream'
import { maxJsonValues } from '../../records/limits'
import { Refusal } from './endpoint'
import { tooManyValues } from './values'

const [quote, backslash, comma, brace, bracket] = Buffer.from('"\\,{[')

/** Parsing this many escaped characters takes as long as parsing one value. */
const escapesPerValue = 50

/** Returns a function that counts the values in a JSON text, which it is given in parts. */
function countValues() {
  let [count, isInString, isEscaped] = [0, false, false]
  return (part: Uint8Array) => {
    for (const byte of part) {
      if (isEscaped) {
        isEscaped = false
        count += 1 / escapesPerValue
      } else if (byte === quote) isInString = !isInString
      else if (isInString) isEscaped = byte === backslash
      else if (byte === comma || byte === brace || byte === bracket) count++
    }
    return count
  }
}

/** Passes a JSON body on, and refuses it as soon as it has too many values: to parse millions takes minutes, and all memory. */
export async function* withFewValues(body: Readable) {
  const count = countValues()
  try {
    for await (const chunk of body.iterator({ destroyOnReturn: false })) {
      if (count(chunk) > maxJsonValues) throw new Refusal(tooManyValues)
      yield chunk
    }
  } finally {
    // The rest is read and dropped, or the sender would never read the refusal.
    body.resume()
  }
}

/** No form nests its values deeper than this. */
const maxDepth = 32

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null

/** Returns whether `String` or `Number` would throw for a part of parsed JSON: it hides `toString`, or nests too deeply. */
export function isUnconvertible(json: unknown, deepest = maxDepth): boolean {
  let level = [json].filter(isObject)
  for (let depth = 0; level.length; depth++) {
    if (depth > deepest || level.some((part) => Object.hasOwn(part, 'toString'))) return true
    level = level.flatMap((part) => Object.values(part).filter(isObject))
  }
  return false
}
