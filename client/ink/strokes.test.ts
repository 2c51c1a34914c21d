/*
 * Checks how stroke points become curves with widths, how those scale and reach SVG, and which
 * radii a pen setting gives. The strokes are synthetic: evenly spaced along a horizontal line, so
 * each expected number can be worked out by hand. A filter weight of 1 makes the filtered speed
 * equal the newest one.
 */
import { expect, test } from 'vitest'
import { strokesToSvg } from './paintStrokes'
import { CurveTracer, penOptions, penTypes, replayCurves, scaleStroke, type StrokeGroup, type StrokePoint } from './strokes'

/** Returns a horizontal stroke with a point every 10 pixels, drawn at `speed` pixels a millisecond. */
const stroke = (count: number, speed = 1, point: Partial<StrokePoint> = {}): StrokeGroup => ({
  penColor: 'red',
  dotSize: 1.5,
  minWidth: 1,
  maxWidth: 9,
  velocityFilterWeight: 1,
  compositeOperation: 'source-over',
  points: Array.from({ length: count }, (_, i) => {
    // Time is distance over `speed`, so the tracer measures that same speed. `point` is spread
    // last and overrides every point.
    return { x: 10 * i, y: 0, time: (10 * i) / speed, pressure: 0.5, tiltX: 0, tiltY: 0, isEndOfStroke: false, ...point }
  }),
})

test('the touch pen widens from the middle width and then keeps the largest', () => {
  const [first, second] = replayCurves(stroke(4), { pentype: penTypes.touch })
  expect(first).toMatchObject({ start: { x: 0 }, end: { x: 10 }, startWidth: 5, endWidth: 9 })
  expect(second).toMatchObject({ control1: { x: 15 }, control2: { x: 15 }, startWidth: 9, endWidth: 9 })
})

// At speed 2 the width is 9 * (0.5 + 0.5) / (2 + 1) = 3. A tilt of 45 degrees multiplies it by
// 0.8.
test.each([
  ['speed thins the line', 2, {}, 3],
  ['pressure widens it', 2, { pressure: 1 }, 4.5],
  ['tilt thins it', 2, { tiltY: -45 }, 2.4],
  ['it is never thinner than the smallest width', 50, {}, 1],
  ['a fast release tapers to nothing', 2, { isEndOfStroke: true }, 0],
])('tablet pen: %s', (_, speed, point, width) => {
  const group = stroke(3, speed, point)
  const tracer = new CurveTracer(group, { pentype: penTypes.tablet })
  // Two points yield no curve yet, hence index 2. The fresh nib has no smoothed width to blend in.
  expect(group.points.map((each) => tracer.add(each))[2]!.endWidth).toBeCloseTo(width)
})

// Raising `minWidth` to 9 equals the limits, so speed drops out and the width is 9 * 2.
test('at another resolution positions follow both factors and widths the horizontal one', () => {
  const [curve] = replayCurves(...scaleStroke({ ...stroke(3, 1, { y: 5 }), minWidth: 9 }, 2, 3))
  expect(curve).toMatchObject({ end: { x: 20, y: 15 }, endWidth: 18 })
})

// This last curve comes from `finish`, as no later point follows.
test('ink ends where the pen was lifted', () => {
  expect(replayCurves(stroke(4), { pentype: penTypes.touch }).at(-1)).toMatchObject({ start: { x: 20 }, end: { x: 30 } })
})

test('in SVG a dab without a length is a dot', () => {
  const svg = strokesToSvg([stroke(1), stroke(2), stroke(3)], { pentype: penTypes.touch }, 40, 30)
  expect(svg.match(/<(circle|path)/g)).toEqual(['<circle', '<path', '<path', '<path'])
  expect(svg).toContain('d="M 0.000,0.000 C 5.000,0.000 5.000,0.000 10.000,0.000" stroke-width="20.250"')
})

test('a touch pen draws at half its width on both sides, and a tablet pen from 1 pixel up to that', () => {
  const radii = (pentype: number) =>
    [1, 2, 3].map((lineWidth) => {
      // Halves round up: a width of 3 gives 2.
      const { minWidth, maxWidth } = penOptions({ lineColor: 'red', lineWidth, pentype })
      return `${minWidth}/${maxWidth}`
    })
  expect([radii(penTypes.touch), radii(penTypes.tablet)]).toEqual([
    ['1/1', '1/1', '2/2'],
    ['1/1', '1/1', '1/2'],
  ])
})
