/*
 * Checks the font sizes that stacked blocks of text get in a given height, with every box 75 wide
 * and every line one em high.
 */
import { expect, test } from 'vitest'
import { fittedSizes } from './fittedSize'

const block = (size: number, ...texts: string[]) => ({ texts, size, width: 75, lineHeight: 1 })

// In the second case the height leaves room, so the width decides: 毛毛虫 takes 3 ems, and 75 / 3 =
// 25 holds for 鸟 too.
test.each([
  ['a text that fits keeps its size', [block(40, '鸟')], 100, [40]],
  ['a word is not broken, and its neighbours follow it', [block(40, '鸟', '毛毛虫')], 100, [25]],
  ['a word keeps its punctuation', [block(40, '春天来了，')], 100, [15]],
  ['a sum is not broken', [block(40, '120+150=？')], 100, [75 / 5.8]],
  ['a sentence is broken, and shrinks until its rows fit', [block(40, '我们一起去上学吧')], 36, [18]],
  ['punctuation takes its character into the next row', [block(25, '我来了。你好')], 50, [18.75]],
  ['a question and its answers shrink in proportion', [block(30, '鸟'), block(20, '鱼')], 25, [15, 10]],
  ['without any room a text stays readable, and a small one stays small', [block(40, '鸟'), block(2, '鱼')], -5, [4, 2]],
])('%s', (_, blocks, height, largest) => {
  for (const [index, size] of fittedSizes(blocks, height).entries()) {
    // Each try shrinks by 4%, so the result may stop just short of the largest fit.
    expect(size).toBeLessThanOrEqual(largest[index]! + 1e-9)
    expect(size).toBeGreaterThan(0.95 * largest[index]!)
  }
})
