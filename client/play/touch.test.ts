/*
 * Checks swipes and two-finger gestures just inside and outside their limits.
 */
import { expect, test } from 'vitest'
import { pinchAction, swipeDirection } from './touch'

const point = (clientX: number, clientY: number) => ({ clientX, clientY })
// Exactly 150 pixels is still no swipe, nor is a movement more vertical than horizontal.
test.each([
  [[300, 200], [140, 210], 'next'],
  [[140, 210], [300, 200], 'previous'],
  [[300, 200], [150, 200], undefined],
  [[300, 200], [100, 410], undefined],
  [[300, 40], [100, 60], undefined],
] as const)('a finger from %j to %j', ([x, y], [x1, y1], turn) => expect(swipeDirection(point(x, y), point(x1, y1))).toBe(turn))

test('two fingers make the window full, or leave it so', () => {
  const apart = (distance: number) => [point(400, 300), point(400 + distance, 300)]
  // Ratios 1.6, 1, 1.2 and 0.4; unmoved fingers count as a tap.
  expect([160, 100, 120, 40].map((end) => pinchAction(apart(100), apart(end)))).toEqual(['enter', 'toggle', undefined, 'leave'])
})
