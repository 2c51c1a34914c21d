/*
 * Works through the box geometry with numbers that can be checked by hand. Most cases start from
 * one box with its right edge at 300 and its bottom at 200, and vary the stick, the movement or
 * the limits.
 */
import { expect, test } from 'vitest'
import { moveBox, pinchBox, resizeBox, turnBox } from './box'

const box = { left: 100, top: 100, width: 200, height: 100 }
const snap = { x: 50, y: 50 }

// In the first case the edges land at 34 and 94, which are 16 and 6 from the grid, so the bottom
// decides and top becomes 40. In the second both are 25 away, and the top wins.
test.each([
  ['the nearer edge', { ...box, top: 30, height: 60 }, 4, 40],
  ['the top edge on a tie', { ...box, top: 25, height: 50 }, 0, 0],
])('a moved box puts %s on the grid', (_, from, dy, top) => {
  expect(moveBox(from, 0, dy, { snap }).top).toBe(top)
})

test('a box stays inside its parent, or goes anywhere', () => {
  const parent = { width: 400, height: 300 }
  expect(moveBox(box, 900, -900, { parent })).toMatchObject({ left: 200, top: 0 })
  expect(moveBox(box, -900, 0)).toMatchObject({ left: -800 })
  expect(resizeBox(box, 'br', 900, 900, { parent })).toMatchObject({ width: 300, height: 200 })
})

test('a stick pulls its own edges and leaves a least size; a smaller box may stay small', () => {
  expect(resizeBox(box, 'tl', 30, 900)).toEqual({ left: 130, top: 150, width: 170, height: 50 })
  // The least size is the smaller of 50 and the present width, so a box of 26 does not jump to 50.
  expect(resizeBox({ ...box, width: 26 }, 'ml', 40, 0)).toMatchObject({ left: 100, width: 26 })
  // The right edge at 317 rounds back to 300.
  expect(resizeBox(box, 'mr', 17, 0, { snap })).toMatchObject({ left: 100, width: 200 })
})

test("a corner keeps a photo's proportions, and the corner opposite stays", () => {
  expect(resizeBox(box, 'br', 100, 50, { keepsShape: true })).toEqual({ left: 100, top: 100, width: 300, height: 150 })
  expect(resizeBox(box, 'tl', -100, -50, { keepsShape: true })).toEqual({ left: 0, top: 50, width: 300, height: 150 })
  // The pull is projected onto the diagonal: 200 × (100 × 200) / (200² + 100²) = 80 more width.
  // The bottom stays at 200, hence top 60.
  expect(resizeBox(box, 'tr', 100, 0, { keepsShape: true })).toEqual({ left: 100, top: 60, width: 280, height: 140 })
  expect(resizeBox(box, 'mr', 100, 0, { keepsShape: true })).toMatchObject({ width: 300, height: 100 })
})

test('on a turned box what lies opposite the stick stays where it is', () => {
  // A quarter turn clockwise: the right edge looks down.
  const turned = resizeBox({ ...box, angle: 90 }, 'mr', 0, 40)
  expect(turned.width).toBeCloseTo(240)
  // After a quarter turn the width runs vertically, so the upper edge lies half a width above the
  // centre: 150 − 100 = 50.
  const topOnScreen = (b: typeof turned) => b.top + b.height / 2 - b.width / 2
  expect(topOnScreen(turned)).toBeCloseTo(topOnScreen({ ...box, angle: 90 }))
})

test('turning goes on past half a turn', () => {
  // The pointer moves 20 degrees, and 190 wraps to -170.
  const quarter = turnBox(170, { x: 0, y: 0 }, { x: 1, y: 0 }, { x: Math.cos(0.3490658504), y: Math.sin(0.3490658504) })
  expect(quarter).toBe(-170)
  expect(turnBox(0, { x: 0, y: 0 }, { x: 1, y: 0 }, { x: 0, y: 1 })).toBe(90)
  expect(pinchBox({ ...box, width: 30, height: 20 }, 0.1)).toMatchObject({ left: 100, width: 10, height: 10 })
})
