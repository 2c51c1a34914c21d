import { maxTextLength } from '../../records/limits'

/** A value that no form sends. It is answered as a refusal, not as a failure of the server. */
export class InvalidValue extends Error {
  constructor(
    msg = '请求格式错误！',
    readonly field: string | undefined = undefined,
  ) {
    super(msg)
  }
}

/** The most characters of the fields that hold names and other short texts, in whichever table. All others have `maxTextLength`. */
const maxLengths: Record<string, number> = {
  Username: 100,
  Realname: 100,
  Telephone: 100,
  Sex: 100,
  Birthday: 100,
  Code: 100,
  Vercode: 100,
  Deptvercode: 100,
  Ip: 100,
  Address: 200,
  Defaudio: 200,
  Ffamily: 200,
  Title: 2000,
  Ltitle: 2000,
  Url: 2000,
}

/** Fields whose length depends on their table. An item's title is the text that a page shows; these contents are remarks. */
const maxLengthsByTable: Record<string, number> = {
  'item.Title': maxTextLength,
  'cartoon.Content': 2000,
  'dept.Content': 2000,
  'share.Content': 2000,
  'timbre.Content': 2000,
  'whiteboard.Content': 2000,
}

/** These text fields hold JSON, which a request may also send as the object itself. */
const jsonFields = ['Result', 'Audioids']

/** A learning record holds recordings, drawings and all words of a lesson, which `maxBodyBytes` limits. */
const unlimited = ['Result', 'Shown']

const isObject = (value: unknown) => typeof value === 'object' && value !== null

/** Returns a text, a number or a list of them as it is, and throws for an object. */
export function plain<T>(value: T): T {
  if (isObject(value) && (!Array.isArray(value) || value.some(isObject))) throw new InvalidValue()
  return value
}

/** Throws if a value can't be stored in a field: an object where a text belongs, or a short text that is too long. */
export function checkValue(table: string, field: string, value: unknown) {
  if (typeof value === 'number') return
  if (!jsonFields.includes(field)) plain(value)
  checkLength(field, value, maxLengthsByTable[`${table}.${field}`] ?? maxLengths[field])
}

/** Throws if a text is too long. What is copied, or comes from a lesson file, may be longer than a form allows. */
export function checkLength(field: string, value: unknown, max = maxTextLength) {
  if (typeof value === 'string' && value.length > max && !unlimited.includes(field))
    throw new InvalidValue(`内容太长，最多${max}个字！`, field)
}

/** Cuts the texts of a record to the lengths of their fields. */
export const shortened = <R extends object>(record: R) =>
  Object.fromEntries(
    Object.entries(record).map(([field, value]) => [
      field,
      typeof value === 'string' ? value.slice(0, maxLengths[field]) : value,
    ]),
  ) as R
