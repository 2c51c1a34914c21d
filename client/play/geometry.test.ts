/*
 * Checks how a window is divided into panes and how percentages become pixels, with expected
 * values worked out for a window of 1920 by 1030.
 */
import { expect, test } from 'vitest'
import { areaSize, pageSize, panePixels, paneSize } from './geometry'

const wide = { width: 1920, height: 1030, width0: 1920, scrollWidth: 21 }

// Two stacked panes lose four pixels of height together: (1030 - 4) / 2 = 513. The page is then 21
// pixels narrower than its pane, for the scroll bar.
test.each([
  [0, { width: 1920, height: 1030 }, 1899],
  [1, { width: 958, height: 1028 }, 937],
  [2, { width: 638, height: 1028 }, 617],
  [3, { width: 1918, height: 513 }, 1897],
  [4, { width: 1918, height: 1024 / 3 }, 1897],
])('a window divided by %i', (split, size, page) => {
  const pane = paneSize(split, 1920, 1030)
  expect(pane).toEqual(size)
  expect(pageSize({ ...wide, ...pane }).width).toBe(page)
})

test('a page is as high as its width says, a fixed one as its pane', () => {
  // Height follows the width without the scroll bar: 141% of 1899 is 2677.59, rounded to 2678.
  expect(pageSize(wide, { Bgfixed: 0, Bgheight: 141 })).toEqual({ width: 1899, height: 2678 })
  expect(pageSize(wide, { Bgfixed: 1, Bgheight: 100 })).toEqual({ width: 1899, height: 1030 })
})

test('measures go to pixels and back, halves upwards', () => {
  expect(panePixels(wide).px2vw2(250)).toBe(13.16)
  const { vw2px } = panePixels({ ...wide, width: 100 })
  expect([vw2px(2.5), vw2px(-2.5)]).toEqual([3, -2])
})

test('drawn pictures keep their pixels on a small window', () => {
  // Drawings use at least 1920 pixels, so a 1280 window gives the same sizes as the wide one.
  const small = panePixels({ width: 1280, height: 700, width0: 1280, scrollWidth: 21 })
  expect([small.vw2px0(100) - 21, small.vw2px20(141)]).toEqual([1899, 2678])
})

test('the app counts on the orientation that it asked for', () => {
  // The sides swap before the tool height is taken off: 2400 - 50 = 2350.
  expect(areaSize(2400, 1080, 50, 2)).toEqual({ width: 1080, height: 2350 })
  expect([areaSize(2400, 1080, 50, 1), areaSize(390, 844, 0)]).toEqual([
    { width: 2400, height: 1030 },
    { width: 390, height: 844 },
  ])
})
