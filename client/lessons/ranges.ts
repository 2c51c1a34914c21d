import type { Invalid } from '../kit/invalid'

/** One lesson to create from a range of the pages of a file. */
export interface PageRange {
  Title: string
  Pagefrom: number | string
  /** Left empty, it is settled with the document; see `settleRanges`. */
  Pageto: number | string
}

/** The numbers of a range as they are sent: an open end is 0. */
export const toNumbers = ({ Pagefrom, Pageto }: Pick<PageRange, 'Pagefrom' | 'Pageto'>) => ({
  Pagefrom: Number(Pagefrom),
  Pageto: Number(Pageto),
})

/** Returns what is wrong with a range of pages. */
export function validatePages({ Pagefrom, Pageto }: Pick<PageRange, 'Pagefrom' | 'Pageto'>): Invalid | undefined {
  if (Pageto !== '' && Number(Pagefrom) > Number(Pageto)) return ['Pagefrom', '开始页码不能大于结束页码！']
  return Number(Pagefrom) ? undefined : ['Pagefrom', '开始页码不能等于0！']
}

/** Returns what is wrong with the first invalid row. Its field is named with the row's index: `Title2`. */
export function validateRanges(ranges: readonly PageRange[]): Invalid | undefined {
  if (!ranges.length) return ['lessons', '请输入课程名称及页码！']
  for (const [index, range] of ranges.entries()) {
    const invalid = validatePages(range)
    if (invalid) return [invalid[0] + index, invalid[1]]
    if (!range.Title) return [`Title${index}`, '请填写标题！']
  }
  return undefined
}
