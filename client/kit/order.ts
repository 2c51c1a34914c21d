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
