/*
 * Pins down how blanks are found and filled, how choice lists are split, and how typed answers are
 * compared with the stored content.
 */
import { expect, test } from 'vitest'
import { answerKind, choicesIn, fillBlank, isRight, shortNumber, withoutBrackets } from './blank'

test('only the first blank is filled and shown without brackets', () => {
  // As a plain replacement string `$&` would insert the matched blank; the replacer function keeps
  // it literal.
  expect(fillBlank('3 + 【?】 = 【?】', '$&')).toBe('3 + 【$&】 = 【?】')
  expect(withoutBrackets('北京是【首都】，上海是【?】')).toBe('北京是首都，上海是【?】')
  expect(fillBlank('没有空', '5')).toBe('没有空')
})

// Numbers compare by value; for the other kinds only the stored content is trimmed, so a typed
// space counts.
test.each([
  ['number', '012', '12', true],
  ['number', '3.50', '3.5', true],
  ['number', '13', '12', false],
  ['text', '山', '山', true],
  ['text', ' 山', '山', false],
  ['choice', '小', ' 小', true],
] as const)('a %s %s for %s', (kind, value, content, right) => {
  expect(isRight(kind, value, content)).toBe(right)
})

test('choices are listed with commas of one kind', () => {
  // One ASCII comma makes it the only separator, so `好，大` stays a single choice.
  expect(['小，少，短', ',好，大,小,', '大, 小,大 ,', ' '].map(choicesIn)).toEqual([
    ['小', '少', '短'],
    ['好，大', '小'],
    ['大', '小'],
    [],
  ])
})

test('numbers are written short; the pad follows the answer', () => {
  expect(['05', '3.50', '5.', '-0', '0.0000001'].map(shortNumber)).toEqual(['5', '3.5', '5', '0', '1e-7'])
  expect([' 12 ', '-0.5', '12只', '3/4', '三'].map(answerKind)).toEqual(['number', 'number', 'text', 'text', 'text'])
})
