// Readers for the values of a request, which may be anything. Forms send numbers as the text that was typed.

/** A body with these keys, where no record names them: `Call<Keys<'id' | 'password'>>`. */
export type Keys<Key extends string> = { [K in Key]?: unknown }

/** A number, 0 for whatever is none. */
export const number = (value: unknown) => (Number.isFinite(Number(value)) ? Number(value) : 0)

/** A whole number, 0 for whatever is none. */
export const int = (value: unknown) => (Number.isSafeInteger(Number(value)) ? Number(value) : 0)

/** A text, empty for a missing one. */
export const text = (value: unknown) => String(value ?? '')

/** IDs, each once, from a list or a text with commas between them. What can't be an ID is left out. */
export function idsOf(value: unknown): number[] {
  const ids = new Set((typeof value === 'string' ? value.split(',') : [value].flat()).map(Number))
  return [...ids].filter((id) => Number.isSafeInteger(id) && id > 0)
}
