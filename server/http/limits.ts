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
