/*
 * Plays short queues with letters as questions, and checks the order of asking, when a question is
 * over and where skipping ends.
 */
import { expect, test } from 'vitest'
import { advance, isFinished, isOver, newQueue, questionOf, skip } from './queue'

// The numbers are turns counted from 0 over everything asked, not positions in 'abc'. With [0, 3]
// the a of turn 0 moves behind c, is missed again as turn 3 and comes once more: 'abcaa'.
test.each([
  ['no mistake', [], 'abc'],
  ['the first is missed', [0], 'abca'],
  ['the last is missed, and asked again at once', [2], 'abcc'],
  ['one is missed twice', [0, 3], 'abcaa'],
  ['two come back in the order they were missed', [0, 1], 'abcab'],
])('%s', (_, missedTurns: number[], expected) => {
  let asked = ''
  let queue = newQueue([...'abc'])
  while (!isFinished(queue)) {
    // Read before the letter is appended, while the length is still the number of this turn.
    const mistakes = Number(missedTurns.includes(asked.length))
    asked += questionOf(queue)
    queue = advance({ ...queue, mistakes })
  }
  expect(asked).toBe(expected)
})

test.each([
  { mistakes: 9, missing: 1, allowed: 0, over: false },
  { mistakes: 9, missing: 0, allowed: 0, over: true },
  { mistakes: 1, missing: 1, allowed: 2, over: false },
  { mistakes: 2, missing: 1, allowed: 2, over: true },
])('$mistakes of $allowed mistakes with $missing missing: over is $over', ({ mistakes, missing, allowed, over }) => {
  expect(isOver({ ...newQueue(['a']), mistakes }, missing, allowed)).toBe(over)
})

test('a skipped question is not asked again, and skipping stops at both ends', () => {
  const second = skip({ ...newQueue([...'ab']), mistakes: 1 }, 1)!
  expect(second).toEqual({ questions: ['a', 'b'], index: 1, mistakes: 0 })
  // The index becomes 2, past the last question, yet questionOf clamps it to 1 and still gives
  // 'b'.
  const end = skip(second, 1)!
  expect([isFinished(second), isFinished(end), questionOf(end)]).toEqual([false, true, 'b'])
  expect([skip(end, 1), skip(end, -1), skip(skip(second, -1)!, -1)]).toEqual([end, second, undefined])
})
