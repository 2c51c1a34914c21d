/*
 * Checks that times are shown in the device's zone, while date fields hold Chinese time and turn
 * back into UTC text.
 */
import { expect, test, vi } from 'vitest'
import { dateStrFormat, dateYMDFormat, dateYMDHMSFormat, fromDateStr, parseTime } from './dates'

// Five hours behind UTC on the March dates below, so a result left in UTC would differ.
vi.stubEnv('TZ', 'America/New_York')

// Text without a zone counts as local and keeps its hour.
test.each([
  ['2024-03-05T01:02:03.000Z', '2024-03-04 20:02:03'],
  ['2024-03-05 01:02:03', '2024-03-05 01:02:03'],
  [new Date('2024-03-05T01:02:03Z'), '2024-03-04 20:02:03'],
  [1709600523, '2024-03-04 20:02:03'],
  ['1709600523000', '2024-03-04 20:02:03'],
  ['', null],
  [null, null],
  ['no date', null],
])('%s is %s here', (time, shown) => {
  expect(parseTime(time)).toBe(shown)
  expect(dateYMDHMSFormat(time)).toBe(shown ?? '')
  expect(dateYMDFormat(time)).toBe(shown?.slice(0, 10) ?? '')
})

test('a date field shows Chinese time, and an untouched one sends back the moment it was given', () => {
  // 16:00 UTC plus eight hours is midnight, already the next year.
  expect(dateStrFormat('2024-12-31T16:00:00.000Z')).toBe('2025-01-01 00:00:00')
  expect(fromDateStr('2025-01-01 00:00:00')).toBe('2024-12-31T16:00:00.000Z')
  expect(fromDateStr(new Date('2024-12-31T16:00:00Z'))).toBe('2024-12-31T16:00:00.000Z')
  expect([dateStrFormat(null), fromDateStr(''), fromDateStr('2025-99-01 00:00:00')]).toEqual(['', null, null])
})
