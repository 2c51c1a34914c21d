import { expect, test } from 'vitest'
import { item, itemReplyFields } from '../../records/item'
import { answerKinds, displays, item0, item0ReplyFields } from '../../records/item0'
import { lesson, lessonReplyFields, lessonTypes } from '../../records/lesson'
import { askedBy, keyboardFor } from './answers'

test.each([
  ['a number', '', '3.5', { kind: 'number' }],
  ['a number with a unit, which no number pad could type', '', '3个', { kind: 'text' }],
  ['choices, whatever the answer is', '1,2', '2', { kind: 'choice', choices: ['1', '2'] }],
  ['choices that lack the right one', '大, 小,', '多', { kind: 'choice', choices: ['大', '小', '多'] }],
])('the keyboard for %s', (_, choices, answer, keyboard) => {
  expect(keyboardFor({ Content: choices }, { Content: answer })).toMatchObject(keyboard)
})

const { text, picture, both } = displays
test.each([
  { what: 'a word among words', answer: '鸟', answers: text, expected: picture },
  { what: 'a word among pictures', answer: '鸟', answers: picture, expected: text },
  { what: 'a word among words with pictures', answer: '鸟', answers: both, expected: both },
  { what: 'a word without a picture', answer: '鸟', answers: text, Picfilename: '', expected: both },
  { what: 'a question with another answer', answer: '小鸟', answers: text, expected: both },
])('$what is not given away, and never missing', ({ answer, answers, Picfilename = 'bird.webp', expected }) => {
  const itemvs = [{ ...item0, ...item0ReplyFields, Title: answer, Correct: answerKinds.right }]
  const question = { ...item, ...itemReplyFields, Title: '鸟', Picfilename, itemvs }
  const shown = { ...lesson, ...lessonReplyFields, Type: lessonTypes.steps, Txtpic: both, Txtpic0: answers }
  expect(askedBy(shown, question)).toBe(expected)
})
