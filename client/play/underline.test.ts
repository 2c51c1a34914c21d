/*
 * Checks which characters are underlined at a given fraction of the sound, by running every line
 * of a text through the range function.
 */
import { expect, test } from 'vitest'
import { getUnderlineRange } from './underline'

/** What is underlined in each line of a text as it is read, `|` for a place between characters. */
function underlined(text: string, progress: number) {
  return text.split('\n').map((line, index) => {
    const { start, end } = getUnderlineRange(text, line, index, progress)
    // An empty range shows its position, so that a finished line (`|2`) differs from one not begun
    // (`|0`).
    return line.slice(start, end) || `|${start}`
  })
}

// Four characters weigh 4, so 0.5 ends exactly on the second, which stays underlined. NaN fails
// every comparison and falls through to the line's end.
test.each([
  ['before the sound the first word waits', '“你好”\n再见', -1, ['你', '|0']],
  ['nothing yet', '你好\n再见', 0, ['|0', '|0']],
  ['a character', '你好\n再见', 0.3, ['好', '|0']],
  ['the end of a line', '你好\n再见', 0.5, ['好', '|0']],
  ['the next line', '你好\n再见', 0.6, ['|2', '再']],
  ['the end', '你好\n再见', 1, ['|2', '见']],
  ['blank lines take a place and no time', '你好\n\n\n再见', 0.6, ['|2', '|0', '|0', '再']],
  // 1 + 0.2 × 4 letters beyond three, a blank of 0.3, 1: of 3.1 in all
  ['a long word takes longer', 'reading is', 0.58, ['reading']],
  ['between words', 'reading is', 0.6, ['|8']],
  ['pinyin and apostrophes stay whole', "don't nǐ", 0.5, ["don't"]],
  ['digits go one by one', '123', 0.5, ['2']],
  ['a sound without a length', '你好', Number.NaN, ['|2']],
  ['nothing to read', '', 0.5, ['|0']],
])('%s', (_, text, progress, expected) => expect(underlined(text, progress)).toEqual(expected))

test('a line shown without its brackets is measured as it is shown', () => {
  // The shown line replaces the bracketed one before weighing, leaving two characters of weight 1.
  expect(getUnderlineRange('【北】京', '北京', 0, 0.5)).toEqual({ start: 0, end: 1 })
  expect(getUnderlineRange('北京', '京', 7, 0.5)).toEqual({ start: 0, end: 0 })
})
