import { expect, test } from 'vitest'
import { displays, item0, item0ReplyFields } from '../../records/item0'
import { isNext, withoutFound } from './ordering'

const answers = ['一', '闪', '一 ', '闪'].map((Title, ID) => ({
  ...item0,
  ...item0ReplyFields,
  ID,
  Title,
  Picfilename: `${ID}.webp`,
  Pictype: 1,
}))

test.each([
  ['in their order', [0, 1, 2, 3], displays.text, true],
  ['each word in the place of its twin', [2, 3, 0, 1], displays.text, true],
  ['the second word first', [1, 0, 2, 3], displays.text, false],
  ['the same word twice', [0, 2, 1, 3], displays.text, false],
  ['twins that have different pictures', [2, 3, 0, 1], displays.both, false],
])('%s', (_, taps, display, expected) => {
  let remaining = answers
  const isRight = taps.every((tap) => {
    const right = isNext(remaining, answers[tap]!, display)
    remaining = withoutFound(remaining, tap)
    return right
  })
  expect(isRight).toBe(expected)
})
