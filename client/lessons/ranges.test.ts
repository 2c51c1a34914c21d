import { expect, test } from 'vitest'
import { toNumbers } from './ranges'

test.each([
  { range: [2, 5], is: [2, 5] },
  { range: [6, ''], is: [6, 300] },
  { range: [301, ''], is: [301, 600] },
  { range: [1, ''], next: 4, is: [1, 3] },
  { range: [4, ''], next: 4, is: [4, 4] },
])('pages $range before $next are $is', ({ range: [Pagefrom, Pageto], next, is }) => {
  const after = next ? { Pagefrom: next, Pageto: '' } : undefined
  expect(Object.values(toNumbers({ Pagefrom: Pagefrom!, Pageto: Pageto! }, after))).toEqual(is)
})
