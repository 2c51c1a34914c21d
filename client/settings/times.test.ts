/*
 * Checks both time formatters against fixed inputs.
 */
import { expect, test } from 'vitest'
import { formatTime, formatTimerTime } from './times'

// Fractions are cut, so 75.9 gives 01:15; minutes run past 59, so 3725 gives 62:05.
test.each([
  [formatTime, NaN, '00:00'],
  [formatTime, 75.9, '01:15'],
  [formatTime, 3725, '62:05'],
  [formatTimerTime, 0, '00:00:00'],
  [formatTimerTime, 3661, '01:01:01'],
])('%o shows %d seconds as %s', (format, seconds, text) => expect(format(seconds)).toBe(text))
