import { expect, test } from 'vitest'
import { contentBox, refineBoard } from '../ink/edges'
import { composition, firstSize, fitToWrite } from './geometry'

const size = (width: number, height: number) => ({ width, height })
const box = (left: number, top: number, width: number, height: number) => ({ left, top, width, height })
const shown = size(400, 250)

test.each([
  ['a dense picture keeps its pixels', size(800, 500), shown, shown, size(800, 500)],
  ['a coarse one is raised to the display size', size(200, 125), shown, shown, shown],
  ['a board beyond the picture extends it', size(800, 500), shown, size(700, 450), size(1400, 900)],
  ['a stretched one takes its shape on screen', size(800, 200), size(200, 200), size(200, 200), size(400, 400)],
  ['a rounded display size resamples nothing', size(4000, 3000), size(693, 520), size(693, 520), size(4000, 3000)],
  ['no picture gives the display size', undefined, shown, size(500, 250), size(500, 250)],
])('%s', (_, natural, display, extent, canvas) => expect(composition(natural, display, extent).canvas).toEqual(canvas))

test('a picture larger than the room opens fitted', () => {
  expect([size(700, 500), size(4000, 3000)].map((each) => firstSize(each, size(800, 800)))).toEqual([
    size(700, 500),
    size(800, 600),
  ])
})

/** An opaque white square from 30 to 70, on a transparent black picture of 100 × 100. */
const square = { ...size(100, 100), data: new Uint8ClampedArray(40_000) }
for (let y = 30; y < 70; y++) square.data.fill(255, 4 * (100 * y + 30), 4 * (100 * y + 70))

test.each([
  ['inwards', box(15, 15, 70, 70), true, box(30, 30, 40, 40)],
  ['outwards', box(40, 40, 20, 20), false, box(31, 31, 38, 38)],
  ['nowhere on an even ground', box(2, 2, 20, 20), true, undefined],
])('edges are found %s', (_, board, inwards, found) => expect(refineBoard(square, square, board, inwards)).toEqual(found))

test('trimming keeps what is not transparent, and an empty picture whole', () => {
  expect(contentBox(square)).toEqual(box(30, 30, 40, 40))
  expect(contentBox({ ...size(2, 2), data: new Uint8ClampedArray(16) })).toEqual(box(0, 0, 2, 2))
})

test.each([
  ['a small area is enlarged', size(276, 70), size(1024, 768), 3],
  ['one as large as its page shrinks to the window', size(1000, 1400), size(1024, 768), 0.34],
  ['a phone has its tools beneath the area', size(156, 78), size(390, 844), 2.07],
])('%s', (_, area, window, scale) => {
  expect(fitToWrite(area, window, window.height > window.width)).toBe(scale)
})
