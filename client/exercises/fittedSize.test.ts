import { expect, test } from 'vitest'
import { fittedSize } from './fittedSize'

test.each([
  ['a text that fits keeps its size', '鸟', 100, 40],
  ['a word is not broken', '毛毛虫', 100, 25],
  ['a sentence is broken, and shrinks until its rows fit', '我们一起去上学吧', 36, 18],
  ['a text without any room stays readable', '鸟', -5, 4],
])('%s', (_, text, height, largest) => {
  const size = fittedSize(text, 40, 75, height)
  expect(size).toBeLessThanOrEqual(largest)
  expect(size).toBeGreaterThan(0.95 * largest)
})
