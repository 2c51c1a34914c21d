/*
 * Turns a dragged or resized frame into a zoom and back into a frame, so rounding and limits show
 * up in pixels.
 */
import { expect, test } from 'vitest'
import { frameOf, zoomOf } from './zoom'

const page = { width: 800, height: 1128 }

// Height 300 of 1128 rounds to the factor 0.27, which gives 216 by 304.56.
test.each([
  ['dragged off to the left', { left: -900 }, [-790, 0, 800, 1128]],
  ['dragged off to the right', { left: 850 }, [790, 0, 800, 1128]],
  ['resized more in height', { width: 400, height: 300 }, [0, 0, 216, 304.56]],
  ['shrunk too far', { width: 100 }, [0, 0, 160, 225.6]],
  ['shrunk while it is half off the page', { left: -500, width: 400 }, [-390, 0, 400, 564]],
])('a frame %s keeps its proportions and stays on the page', (_, change, expected) => {
  const frame = frameOf(zoomOf({ left: 0, top: 0, ...page, ...change }, page, page), page)
  // Expected numbers follow the key order of the object that `frameOf` builds.
  expect(Object.values(frame)).toEqual(expected.map((pixels) => expect.closeTo(pixels)))
})
