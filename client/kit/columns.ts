import dayjs from 'dayjs'
import type { Option } from './fields'

/** One column of a table. A cell of your own goes into the slot named after its field. */
export interface Column<R> {
  label: string
  field: keyof R & string
  /** pixels; columns without one share what is left */
  width?: number
  as?: 'date' | 'datetime'
  /** the words that stand for the values */
  options?: readonly Option[]
  text?(row: R): string
}

export function cellText<R>({ field, as, options, text }: Column<R>, row: R): string {
  if (text) return text(row)
  const value = row[field]
  if (options) return options.find((option) => option.value === value)?.Title ?? ''
  if (value === null || value === undefined) return ''
  if (as) return dayjs(value as string).format(as === 'date' ? 'YYYY-MM-DD' : 'YYYY-MM-DD HH:mm:ss')
  return String(value)
}

const words = new Intl.Collator('zh-CN', { numeric: true })

export interface Order<R> {
  field: keyof R
  descending: boolean
}

const isEmpty = (value: unknown) => value === null || value === undefined || value === ''

/** Numbers by size, texts as a Chinese reader expects them; what is empty comes last either way. */
export function sortRows<R>(rows: readonly R[], { field, descending }: Order<R>): R[] {
  const sign = descending ? -1 : 1
  return rows.toSorted((one, other) => {
    const [a, b] = [one[field], other[field]]
    if (isEmpty(a) || isEmpty(b)) return Number(isEmpty(a)) - Number(isEmpty(b))
    return sign * (typeof a === 'number' && typeof b === 'number' ? a - b : words.compare(String(a), String(b)))
  })
}
