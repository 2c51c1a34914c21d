import { expect, test } from 'vitest'
import { moveToNumber, rotateLessons } from './film'

test.for([
  [3, 0, [3, 4, 1, 2]],
  [4, 1, [1, 2, 3, 4]],
  [1, -1, [4, 1, 2, 3]],
  [9, 0, []],
] as const)('a film rotated to lesson %i and %i further', ([lid, step, expected]) => {
  expect(rotateLessons([1, 2, 3, 4], lid, step)).toEqual(expected)
})

test.for([
  ['A', 30, 'BCAD'],
  ['D', 15, 'ADBC'],
  ['D', 20, 'ABDC'],
  ['C', 25, 'ACBD'],
  ['A', 5, 'ABCD'],
  ['C', 0, 'CABD'],
  ['B', 900, 'ACDB'],
] as const)('%s with the number %i gives %s', ([lesson, number, expected]) => {
  expect(moveToNumber([...'ABCD'], 'ABCD'.indexOf(lesson), number).join('')).toBe(expected)
})
