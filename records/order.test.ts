import { expect, test } from 'vitest'
import { pageToShow } from './order'

test.each([
  ['a page is new', [1, 2, 3], [1, 2, 4, 3], 3, 3],
  ['several are', [1, 2], [4, 5, 1, 2], 2, 1],
  ['the first page is', [], [1], 0, 1],
  ['others have gone', [1, 2, 3], [2, 3], 3, 2],
  ['it has gone', [1, 2, 3], [1, 3], 2, 2],
  ['it has gone with the next', [1, 2, 3, 4], [1, 4], 2, 2],
  ['it was the last', [1, 2, 3], [1, 2], 3, 2],
  ['none is left', [1], [], 1, 0],
])('when %s, the right page is shown', (_, before, after, shown, number) => {
  expect(pageToShow(before, after, shown)).toBe(number)
})
