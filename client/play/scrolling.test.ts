import { expect, test } from 'vitest'
import { scrollTopFor } from './scrolling'

test.each([
  ['in view', 100, 300, 100, 100],
  ['below', 0, 900, 100, 750],
  ['above', 900, 200, 100, 50],
  ['at the top', 300, 20, 100, 0],
  ['higher than half the pane', 0, 1000, 600, 800],
  ['higher than the pane', 0, 1000, 1600, 1000],
  ['cut off at the top comes into view', 500, 400, 400, 250],
])('something %s', (_, from, top, height, to) => expect(scrollTopFor(from, 1000, top, height)).toBe(to))
