/*
 * Runs `writeLayout` on windows that leave the pad its full size or cut it down.
 */
import { expect, test } from 'vitest'
import { writeLayout } from './writeLayout'

// At zoom 1.5 the pad asks for 3 * 240 = 720 but gets the height, 800 - 156 = 644. That leaves
// 1280 - 84 - 384 - 644 = 168 for the cell.
test.each([
  ['a laptop', [1280, 800], 160, 3, { sideBySide: true, pad: 480, cell: 160 }],
  ['a laptop at the largest pad', [1280, 800], 160, 4, { pad: 640, cell: 160 }],
  ['a laptop at zoom 1.5', [1280, 800], 240, 3, { pad: 644, cell: 168 }],
  ['an upright tablet', [820, 1180], 177, 3, { sideBySide: false, pad: 531, cell: 120 }],
  ['a phone at zoom 2', [390, 844], 170, 3, { sideBySide: false, pad: 354 }],
])('the pad has its size on %s, as far as it fits', (_, [width, height], unit, scalew, expected) => {
  expect(writeLayout({ width: width!, height: height!, phone: width! <= 640 }, unit, scalew)).toMatchObject(expected)
})
