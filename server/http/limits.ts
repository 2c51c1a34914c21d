/**
 * The limit on objects and arrays in one request or lesson file; an element has about three. Records are written
 * synchronously, a few thousand a second, so a larger request would block everybody else.
 */
export const maxJsonNodes = 100_000

/** Counts the opening brackets in a JSON text without parsing it, and stops at `maxJsonNodes`. */
export function countJsonNodes(text: string): number {
  let count = 0
  for (const bracket of '{[')
    for (let at = text.indexOf(bracket); at >= 0 && count < maxJsonNodes; at = text.indexOf(bracket, at + 1)) count++
  return count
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
