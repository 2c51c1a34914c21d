/*
 * Checks that `fitStrokes` scales all strokes by one factor, and only when their ink would
 * overflow the pad.
 */
import { expect, test } from 'vitest'
import type { StrokeGroup } from '../ink/strokes'
import { fitStrokes } from './writing'

const stroke = (x: number, y: number) =>
  ({
    maxWidth: 10,
    compositeOperation: 'source-over',
    points: [
      { x: 20, y: 20 },
      { x, y },
    ],
  }) as StrokeGroup

test('writing shrinks as a whole to a pad that is too small for it, and otherwise keeps its size', () => {
  const strokes = [stroke(590, 40), stroke(40, 190)]
  // With the pen's width the ink reaches 590 + 10 and 190 + 10, exactly the pad, so the scale is 1
  // and the same array returns.
  expect(fitStrokes(strokes, { width: 600, height: 200 })).toBe(strokes)
  const [wide, high] = fitStrokes(strokes, { width: 300, height: 400 })
  expect(wide).toMatchObject({
    maxWidth: 5,
    points: [
      { x: 10, y: 10 },
      { x: 295, y: 20 },
    ],
  })
  // This stroke would fit by itself, but shares the factor 300 / 600 that the wide one needs.
  expect(high).toMatchObject({
    points: [
      { x: 10, y: 10 },
      { x: 20, y: 95 },
    ],
  })
})
