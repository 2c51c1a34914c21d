// Readers for the values of a request, which may be anything. Forms send numbers as the text that was typed.
// Each refuses an object.
import { plain } from '../db/checkValue'

/** A body with these keys, for requests that no record describes: `Call<Keys<'id' | 'password'>>`. */
export type Keys<Key extends string> = { [K in Key]?: unknown }

/** Returns a finite number, or 0 for anything else. */
export const number = (value: unknown) => (Number.isFinite(Number(plain(value))) ? Number(value) : 0)

/** Returns an integer, or 0 for anything else. */
export const int = (value: unknown) => (Number.isSafeInteger(Number(plain(value))) ? Number(value) : 0)

/** Returns a string, empty for a missing value. */
export const text = (value: unknown) => String(plain(value) ?? '')

/** Returns the distinct IDs in an array or a comma-separated text. Anything but a positive integer is dropped. */
export function idsOf(value: unknown): number[] {
  const ids = new Set((typeof value === 'string' ? value.split(',') : [plain(value)].flat()).map(Number))
  return [...ids].filter((id) => Number.isSafeInteger(id) && id > 0)
}
