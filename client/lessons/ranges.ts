import { maxPages } from '../../records/item'

/** One lesson to be made, from a range of the file's pages. */
export interface Range {
  Title: string
  Pagefrom: number | string
  /** may be empty */
  Pageto: number | string
}

type Pages = Pick<Range, 'Pagefrom' | 'Pageto'>

/** A range without an end goes on to the `next` one, or to the last page: the server leaves out those that a file has not. */
export function toNumbers({ Pagefrom, Pageto }: Pages, next?: Pages) {
  const from = Number(Pagefrom)
  const end = next ? Math.max(from, Number(next.Pagefrom) - 1) : Math.ceil(from / maxPages) * maxPages
  return { Pagefrom: from, Pageto: Pageto === '' ? end : Number(Pageto) }
}

/** What is wrong with a range of pages, if anything. */
export function pageFault(from: number, to: number): string | undefined {
  if (from > to) return '开始页码不能大于结束页码！'
  return from && to ? undefined : '开始页码不能等于0！'
}
export function rangeFault(ranges: readonly Range[]): string | undefined {
  if (!ranges.length) return '请输入课程名称及页码！'
  for (const { Title, Pagefrom, Pageto } of ranges) {
    const fault = pageFault(Number(Pagefrom), Number(Pageto)) ?? (Title ? undefined : '请填写标题！')
    if (fault) return fault
  }
  return undefined
}
