/** The largest number of pages that one import of a document may have. */
export const maxPages = 300

/** Pages of a document, counted from 1, both ends included. */
export interface PageRange {
  /** the lesson that they become */
  Title?: string
  Pagefrom: number
  /** 0 leaves the end open: it is before the next range, or the end of the document. */
  Pageto: number
}

/** Returns the ranges that can be imported from a document of so many pages, and a sentence about what is left out of them. */
export function settleRanges<Range extends PageRange>(asked: readonly Range[], pages: number) {
  let room = maxPages
  const [ranges, absent, tooMany]: [Range[], string[], string[]] = [[], [], []]
  const name = ({ Title }: Range, from: number, to: number) =>
    from > to ? [] : [`${Title ? `《${Title}》的` : ''}第${from}${to > from ? `–${to}` : ''}页`]
  for (const [i, range] of asked.entries()) {
    const from = range.Pagefrom
    const next = asked[i + 1]?.Pagefrom ?? 0
    const end = range.Pageto || (next > from ? next - 1 : Math.max(from, pages))
    const to = Math.min(end, pages, from + room - 1)
    if (to >= from) ranges.push({ ...range, Pageto: to })
    room -= Math.max(0, to - from + 1)
    absent.push(...name(range, Math.max(from, pages + 1), end))
    tooMany.push(...name(range, Math.max(from, to + 1), Math.min(end, pages)))
  }
  const leftOut = [
    absent.length ? `文件只有${pages}页，没有${absent.join('、')}。` : '',
    tooMany.length ? `一次最多导入${maxPages}页，还没有导入${tooMany.join('、')}。` : '',
  ].join('')
  return { ranges, leftOut }
}
