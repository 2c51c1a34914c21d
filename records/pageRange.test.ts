import { expect, test } from 'vitest'
import { settleRanges } from './pageRange'

/** Ranges are written 3-5, or 3- with an open end. */
test.each([
  ['1-', 320, '1-300', '一次最多导入300页，还没有导入第301–320页。'],
  ['301-', 320, '301-320', ''],
  ['11- 1-10', 20, '11-20 1-10', ''],
  ['1- 6-', 10, '1-5 6-10', ''],
  ['1-9 3-4', 2, '1-2', '文件只有2页，没有第3–9页、第3–4页。'],
  ['3-', 2, '', '文件只有2页，没有第3页。'],
  ['1-299 300-', 301, '1-299 300-300', '一次最多导入300页，还没有导入第301页。'],
  ['1-300 301-', 301, '1-300', '一次最多导入300页，还没有导入第301页。'],
])('of the pages %s in a document of %i, %s are imported', (asked, pages, imported, note) => {
  const ranges = asked.split(' ').map((range) => range.split('-').map(Number) as [number, number])
  const settled = settleRanges(
    ranges.map(([Pagefrom, Pageto]) => ({ Pagefrom, Pageto })),
    pages,
  )
  expect(settled.ranges.map(({ Pagefrom, Pageto }) => `${Pagefrom}-${Pageto}`).join(' ')).toBe(imported)
  expect(settled.leftOut).toBe(note)
})
