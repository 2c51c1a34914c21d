// Readers for the values of a request, which may be anything. Forms send numbers as the text that was typed.
// Each refuses an object.
import { InvalidValue, plain } from '../db/checkValue'

/** A body with these keys, for requests that no record describes: `Call<Keys<'id' | 'password'>>`. */
export type Keys<Key extends string> = { [K in Key]?: unknown }

/** Returns a finite number, or 0 for anything else. */
export const number = (value: unknown) => (Number.isFinite(Number(plain(value))) ? Number(value) : 0)

/** Returns an integer, or 0 for anything else. */
export const int = (value: unknown) => (Number.isSafeInteger(Number(plain(value))) ? Number(value) : 0)

/** Returns the named values as integers from 0 up, missing ones as 0. Anything else makes the request invalid. */
export function wholeNumbers<Key extends string>(body: Keys<NoInfer<Key>>, keys: readonly Key[]): Record<Key, number> {
  if (!keys.every((key) => /^\d{0,9}$/.test(text(body[key])))) throw new InvalidValue()
  return Object.fromEntries(keys.map((key) => [key, int(body[key])])) as Record<Key, number>
}

/** Returns a string, empty for a missing value. */
export const text = (value: unknown) => String(plain(value) ?? '')

/** Returns the distinct IDs in an array or a comma-separated text. Anything but a positive integer is dropped. */
export function idsOf(value: unknown): number[] {
  const ids = new Set((typeof value === 'string' ? value.split(',') : [plain(value)].flat()).map(Number))
  return [...ids].filter((id) => Number.isSafeInteger(id) && id > 0)
}
