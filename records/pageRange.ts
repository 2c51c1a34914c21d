import { maxPages } from './item'

/** Pages of a document, counted from 1, both ends included. */
export interface PageRange {
  /** the lesson that they become */
  Title?: string
  Pagefrom: number
  Pageto: number
}

/** A form sends a range without an end up to the next multiple of `maxPages`, since it doesn't know the document. */
const isOpenEnded = ({ Pageto }: PageRange) => Pageto === Infinity || Pageto % maxPages === 0

/** Says which of the pages that were asked for a document of so many pages doesn't have, or returns ''. */
export function describeMissing(ranges: readonly PageRange[], pages: number): string {
  const missing = ranges
    .filter((range) => range.Pagefrom > pages || (range.Pageto > pages && !isOpenEnded(range)))
    .map((range) => {
      const from = Math.max(range.Pagefrom, pages + 1)
      const to = isOpenEnded(range) || range.Pageto === from ? '' : `–${range.Pageto}`
      return `${range.Title ? `《${range.Title}》的` : ''}第${from}${to}页${isOpenEnded(range) ? '起的内容' : ''}`
    })
  return missing.length ? `文件只有${pages}页，没有${missing.join('、')}。` : ''
}
