/**
 * Objects and lists in one request or lesson file; an element has some three. Records are made and changed in one go, some
 * thousands of them a second, and everybody else waits.
 */
export const maxJsonNodes = 100_000

/** How many objects and lists begin in a JSON text; counting ends at the most. */
export function countJsonNodes(text: string): number {
  let count = 0
  for (const sign of '{[')
    for (let at = text.indexOf(sign); at >= 0 && count < maxJsonNodes; at = text.indexOf(sign, at + 1)) count++
  return count
}
