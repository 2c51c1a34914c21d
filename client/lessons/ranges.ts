import { maxPages } from '../../records/item'
import type { Invalid } from '../kit/invalid'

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

/** Returns what is wrong with a range of pages. */
export function validatePages(from: number, to: number): Invalid | undefined {
  if (from > to) return ['Pagefrom', '开始页码不能大于结束页码！']
  return from && to ? undefined : ['Pagefrom', '开始页码不能等于0！']
}

/** Returns what is wrong with the first invalid row. Its field is named with the row's index: `Title2`. */
export function validateRanges(ranges: readonly PageRange[]): Invalid | undefined {
  if (!ranges.length) return ['lessons', '请输入课程名称及页码！']
  for (const [index, { Title, Pagefrom, Pageto }] of ranges.entries()) {
    const invalid = validatePages(Number(Pagefrom), Number(Pageto))
    if (invalid) return [invalid[0] + index, invalid[1]]
    if (!Title) return [`Title${index}`, '请填写标题！']
  }
  return undefined
}
