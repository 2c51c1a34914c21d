import { expect, test } from 'vitest'
import { inReadingOrder } from './readingOrder'

/** Draws a page of text: each character is 10 pixels wide, and each line 10 high. */
const linesOf = (page: string[]) =>
  page.flatMap((row, index) =>
    [...row.matchAll(/\S+/g)].map(({ 0: text, index: at }) => ({
      text,
      left: 10 * at,
      top: 15 * index + (at % 3),
      width: 10 * text.length,
      height: 10,
    })),
  )

test.for([
  ['two columns below a heading', ['AAAAAAAAA', 'bbbb eeee', 'ccc  ffff', 'dddd gg'], 'AAAAAAAAA bbbb ccc dddd eeee ffff gg'],
  ['a line across ends the columns', ['a d', 'b e', 'c f', 'ggg', 'h i'], 'a b c d e f ggg h i'],
  ['answers side by side', ['what?', 'a b', 'c d'], 'what? a b c d'],
  ['short lines that take turns', ['aa', '   bb', 'cc', '   dd', 'ee', '   ff'], 'aa bb cc dd ee ff'],
] as const)('%s', ([, page, text]) => {
  const read = inReadingOrder(linesOf([...page]).toReversed())
  expect(read.map((line) => line.text).join(' ')).toBe(text)
})
