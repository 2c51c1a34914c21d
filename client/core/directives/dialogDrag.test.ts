import { expect, test } from 'vitest'
import { clampMove } from './dialogDrag'

test.each([
  ['free to go', 100, 400, 1000, 50, 50],
  ['as far as the right edge', 500, 400, 1000, 300, 100],
  ['as far as the left edge', 100, 400, 1000, -300, -100],
  ['back into a window that shrank', 500, 400, 700, 0, -200],
  ['longer than the window: it stays where it was laid out', 50, 900, 700, 0, 0],
  ['longer than the window: its beginning stays in sight', 50, 900, 700, -300, -50],
])('%s', (_, start, length, container, move, moved) => expect(clampMove(start, length, container, move)).toBe(moved))
