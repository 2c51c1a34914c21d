/** A request body: fields of a record under lower-case keys. Values from input fields are sent as the text that was typed. */
export type Body<R> = { [K in keyof R as Lowercase<K & string>]?: unknown }

/** Returns the named fields of a form as a request body. */
export function toBody<F extends object>(form: F, fields: readonly (keyof F & string)[]): Body<F> {
  return Object.fromEntries(fields.map((field) => [field.toLowerCase(), form[field] ?? null])) as Body<F>
}

type Value = string | number | null

/**
 * Converts a value to the type of a field whose default is `blank`. Forms send numbers as text, and an empty text for none.
 * A field that defaults to null holds a number or a text. Infinity becomes 0, because JSON would turn it into null.
 */
export function toFieldValue(blank: Value, value: unknown): Value {
  // `unset` is NaN, which is stored as null.
  if (Number.isNaN(blank) && (value === null || value === '' || Number.isNaN(value))) return blank
  if (typeof blank === 'number') return Number.isFinite(Number(value)) ? Number(value) : 0
  if (blank === null && (value === '' || /^-?\d{1,15}$/.test(String(value)))) return value === '' ? null : Number(value)
  return value === null ? blank : typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** The default of a number field that may be empty. SQLite and JSON both turn it into null. */
export const unset = NaN as number | null

/** Returns the field names of a record, typed as its keys. */
export const fieldsOf = <R extends object>(record: R) => Object.keys(record) as (keyof R & string)[]

/** Returns kinds by their titles, as a list offers them. The compiler names a kind that has none. */
export const titled = <Kind extends string>(kinds: Record<Kind, number>, titles: Record<Kind, string>): Record<string, number> =>
  Object.fromEntries(fieldsOf(titles).map((kind) => [titles[kind], kinds[kind]]))

/** Returns whether a value, such as a stored number, is one of these kinds. */
export const isOneOf = <Kind>(kinds: readonly Kind[], value: unknown): value is Kind => kinds.includes(value as Kind)

/** Returns an object with only the given fields of a record. */
export const pick = <R extends object, K extends keyof R>(record: R, fields: readonly K[]) =>
  Object.fromEntries(fields.map((field) => [field, record[field]])) as Pick<R, K>

/** The reply to every write, and to a read that is refused. */
export interface ServerReply {
  /** 0 done, 1 refused, "50000" the server failed */
  code: number | string
  msg?: string
  /** the field of the form that a refusal is about */
  field?: string
  /** the ID of a record just made */
  id?: number
  /** how many of the records that were to be copied or changed are no longer there */
  gone?: number
}

/** The refusal of a question about a write that the server has not received whole. */
export const unknownWrite = '请重新上传！'
export interface UnknownWrite extends ServerReply {
  /** grows while the write is arriving, and is 0 if nothing of it is there */
  received: number
}

/** Which page of a list is wanted, counted from 1. */
export type PageQuery = { page: number; size: number }

/** One page of a list, and how many rows the whole list has. */
export interface ListPage<R> {
  total: number
  rows: R[]
}

export const isDone = (reply: ServerReply) => Number(reply.code) === 0
