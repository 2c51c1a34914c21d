/*
 * Checks how a learning record is carried over to a copied lesson and how its stored answers are
 * read back. Both paths parse the JSON in `Shown` and keep just the values of the expected types,
 * so damaged input shrinks to less data instead of throwing.
 */
import { expect, test } from 'vitest'
import { givenAnswers, noAnswers, remapResult } from './result'

/**
 * Elements 1 to 4 become 101 to 104. The ID 9 in the cases below has no successor.
 */
const newIDs = new Map([1, 2, 3, 4].map((id) => [id, id + 100]))
const remapped = (Shown: object) => JSON.parse(remapResult({ Result: '{}', Shown: JSON.stringify(Shown) }, newIDs).Shown)

test('the answers of a record follow the elements of a copied lesson, and leave out those that it lacks', () => {
  const answers = {
    chosen: [2, 9, 1],
    filled: [3],
    changed: [
      [3, { Title: '【小】鸟', Correct: 1 }],
      [4, { picture: 2 }],
      [1, { picture: 9 }],
      [9, { Title: '' }],
    ],
    matched: [
      [4, [2, 9]],
      [9, [1]],
    ],
    gone: [2, 9],
  }
  // A changed element outlives its lost picture: `[1, { picture: 9 }]` becomes `[101, {}]`, while
  // an entry whose own ID is 9 drops out.
  expect(remapped({ words: { 1: '桃花' }, answers })).toEqual({
    words: { 101: '桃花' },
    answers: {
      chosen: [102, 101],
      filled: [103],
      changed: [
        [103, { Title: '【小】鸟', Correct: 1 }],
        [104, { picture: 102 }],
        [101, {}],
      ],
      matched: [[104, [102]]],
      gone: [102],
    },
  })
})

test('an older record stays as it is, and so does a damaged one', () => {
  expect(remapResult({ Result: '{"stars":[1],"result":[{"id":2,"pic":""}]}' }, newIDs)).toEqual({
    Result: '{"stars":[101],"result":[{"id":102,"pic":""}]}',
    Pages: '',
    Shown: '',
  })
  // Empty answers add nothing to `Shown`, so it becomes an empty text, not an object of empty
  // lists.
  expect(remapResult({ Result: '{', Shown: JSON.stringify({ answers: noAnswers }) }, newIDs)).toMatchObject({
    Result: '{',
    Shown: '',
  })
})

test('a record gives back answers and nothing else that its student has written into it', () => {
  const shown = (answers: object) => givenAnswers({ Shown: JSON.stringify({ answers }) })
  expect(shown({ changed: [null, [1, { Title: '鸟', Url: 'https://example.com', Correct: '1' }], [2, null]] })).toEqual({
    ...noAnswers,
    changed: [
      [1, { Title: '鸟' }],
      [2, {}],
    ],
  })
  // A value that is no list counts as an empty one, so the match of 4 survives without partners.
  expect(shown({ chosen: 7, filled: [null, 3], matched: [[4, 'all'], 5] })).toEqual({
    ...noAnswers,
    filled: [3],
    matched: [[4, []]],
  })
})
