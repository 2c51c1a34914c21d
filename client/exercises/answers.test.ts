/*
 * Checks that a question's choices decide the keyboard, or the answer's form where there are none.
 */
import { expect, test } from 'vitest'
import { keyboardFor } from './answers'

test.each([
  ['a number', '', '3.5', { kind: 'number' }],
  ['a number with a unit, which no number pad could type', '', '3个', { kind: 'text' }],
  ['choices, whatever the answer is', '1,2', '2', { kind: 'choice', choices: ['1', '2'] }],
  ['choices that lack the right one', '大, 小,', '多', { kind: 'choice', choices: ['大', '小', '多'] }],
])('the keyboard for %s', (_, choices, answer, keyboard) => {
  // `toMatchObject` ignores the extra `clearable`, but `choices` must match in length and order.
  expect(keyboardFor({ Content: choices }, { Content: answer })).toMatchObject(keyboard)
})
