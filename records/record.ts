/** A request body: fields of a record under lower-case keys. What was typed travels as the text typed. */
export type Body<R> = { [K in keyof R as Lowercase<K & string>]?: unknown }

/** The named fields of a form as a request body carries them. */
export function toBody<F extends object>(form: F, fields: readonly (keyof F & string)[]): Body<F> {
  return Object.fromEntries(fields.map((field) => [field.toLowerCase(), form[field] ?? null])) as Body<F>
}

type Value = string | number | null

/**
 * A value as a record keeps it in a field that a new one fills with `blank`. Forms send numbers as the text typed, and an
 * empty text for none. What may be missing is a number or a date. One too large for a number would come back as null.
 */
export function toFieldValue(blank: Value, value: unknown): Value {
  // `unset` is NaN, and kept as null.
  if (Number.isNaN(blank) && (value === null || value === '' || Number.isNaN(value))) return blank
  if (typeof blank === 'number') return Number.isFinite(Number(value)) ? Number(value) : 0
  if (blank === null && (value === '' || /^-?\d{1,15}$/.test(String(value)))) return value === '' ? null : Number(value)
  return value === null ? blank : typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** A number that a new record does not have yet. SQLite and JSON both make null of it. */
export const unset = NaN as number | null

/** The fields of a record, typed as its keys. */
export const fieldsOf = <R extends object>(record: R) => Object.keys(record) as (keyof R & string)[]

/** The answer to every write; a read that is refused answers it too. */
export interface ServerReply {
  /** 0 done, 1 refused, "50000" the server failed */
  code: number | string
  msg?: string
  /** the ID of a record just made */
  id?: number
}

export const isDone = (reply: ServerReply) => Number(reply.code) === 0
