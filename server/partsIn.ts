/**
 * How many objects and lists begin in a JSON text; counting ends at `most`. A text of nothing else, as long as a lesson
 * with its pictures may be, takes a minute to read, and everybody waits.
 */
export function partsIn(text: string, most: number): number {
  let count = 0
  for (const sign of '{[') for (let at = text.indexOf(sign); at >= 0 && count < most; at = text.indexOf(sign, at + 1)) count++
  return count
}
