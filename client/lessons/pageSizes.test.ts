import { expect, test } from 'vitest'
import { heightFor, papers, widthFor } from './pageSizes'

test('a board takes the proportions of a paper', () => {
  const [a3, a4, b5, big, standard] = papers as Required<typeof papers>
  expect([a4, b5, big, standard].map((paper) => widthFor(paper!, 250))).toEqual([177, 176, 184, 178])
  expect([a3, b5].map((paper) => heightFor(paper!, 400))).toEqual([566, 568])
  expect(heightFor(b5!, 44)).toBe(63)
})
