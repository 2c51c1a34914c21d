import { maxPages } from '../../records/item'

/** One lesson to create from a range of the pages of a file. */
export interface PageRange {
  Title: string
  Pagefrom: number | string
  /** It may be empty; see `toNumbers`. */
  Pageto: number | string
}

type Pages = Pick<PageRange, 'Pagefrom' | 'Pageto'>

/** A range without an end runs up to the `next` one, or as far as allowed: the server skips pages that the file lacks. */
export function toNumbers({ Pagefrom, Pageto }: Pages, next?: Pages) {
  const from = Number(Pagefrom)
  const end = next ? Math.max(from, Number(next.Pagefrom) - 1) : Math.ceil(from / maxPages) * maxPages
  return { Pagefrom: from, Pageto: Pageto === '' ? end : Number(Pageto) }
}

/** Returns the error message for an invalid range of pages. */
export function validatePages(from: number, to: number): string | undefined {
  if (from > to) return '开始页码不能大于结束页码！'
  return from && to ? undefined : '开始页码不能等于0！'
}
export function validateRanges(ranges: readonly PageRange[]): string | undefined {
  if (!ranges.length) return '请输入课程名称及页码！'
  for (const { Title, Pagefrom, Pageto } of ranges) {
    const error = validatePages(Number(Pagefrom), Number(Pageto)) ?? (Title ? undefined : '请填写标题！')
    if (error) return error
  }
  return undefined
}
