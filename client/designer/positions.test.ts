/*
 * Checks `layoutIn` by laying out face 0 from its own box with one or two values replaced, while
 * face 1 must come out with the same box as before.
 */
import { expect, test } from 'vitest'
import { item0, item0ReplyFields } from '../../records/item0'
import { boxOf, layoutIn } from './positions'

const size = { width: 1879, height: 2649 }
const element = { ...item0, ...item0ReplyFields, Left0: 33.333, Top0: 20, Width0: 20, Height0: 7 }

// Left 188 of 1879 pixels is 10.005 percent, stored as 10.01. The page is 140.98 percent high, so
// the lowest top is that less half of the height 7.
test.each([
  { what: 'a place is kept to two decimals', to: { left: 188 }, is: { Left0: 10.01, Top0: 20 } },
  { what: 'what does not move keeps its value', to: { top: 600 }, is: { Left0: 33.333, Top0: 31.93 } },
  { what: 'its middle stays on the page at the left', to: { left: -900 }, is: { Left0: -10 } },
  { what: 'and at the right and the bottom', to: { left: 9000, top: 9000 }, is: { Left0: 90, Top0: 140.98 - 3.5 } },
  { what: 'a turn moves nothing', to: { angle: 90 }, is: { Angle0: 90, Left0: 33.333, Top0: 20, Width0: 20, Height0: 7 } },
])('$what', ({ to, is }) => {
  const moved = { ...element, ...layoutIn({ ...boxOf(element, 0, size), ...to }, element, 0, size) }
  expect(moved).toMatchObject(is)
  expect(boxOf(moved, 1, size)).toEqual(boxOf(element, 1, size))
})
