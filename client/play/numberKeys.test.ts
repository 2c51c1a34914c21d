import { expect, test } from 'vitest'
import { pressKey } from './numberKeys'

test.each([
  ['0 0 5', '05'],
  ['. 3 . 5 .', '3.5'],
  ['-+ . 1 2 -+', '12'],
  ['1 2 -+', '-12'],
  ['1 2 3 4 5 6 7 8 9 0 1 2 . -+', '-12345678901'],
])('keys %s', (keys, value) => expect(keys.split(' ').reduce(pressKey, '')).toBe(value))
