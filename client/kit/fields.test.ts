import { expect, test, vi } from 'vitest'
import { readColour, writeColour } from './colour'
import { digits } from './fields'
import { sortRows } from './sorting'

vi.mock('../core/rootWindow', () => ({}))
const { swipeDirection } = await import('./swipe')

test.each([
  ['007a', {}, '7'],
  ['00', {}, '0'],
  ['-12', {}, '12'],
  ['-012', { min: -1 }, '-12'],
  ['1500', { max: 1000 }, '1000'],
  ['abc', {}, ''],
  ['5.5', {}, '5'],
  ['12。80', {}, '12'],
])('typing %s leaves digits', (typed, limits, kept) => expect(digits(typed, limits)).toBe(kept))

test.each([
  ['#F00', 'rgba(255, 0, 0, 1)'],
  ['#22770080', 'rgba(34, 119, 0, 0.5)'],
  ['rgba(0, 0, 255, 0.8)', 'rgba(0, 0, 255, 0.8)'],
])('%s is taken apart and put together', (text, written) => expect(writeColour(readColour(text)!)).toBe(written))
test('no colour is none', () =>
  expect([readColour(''), readColour(null), readColour('none')]).toEqual([undefined, undefined, undefined]))

test('rows are ordered as readers expect, the empty ones last', () => {
  const rows = ['第10课', '', '第2课', null].map((Title) => ({ Title }))
  const order = (descending: boolean) => sortRows(rows, { field: 'Title', descending }).map(({ Title }) => Title)
  expect([order(false), order(true)]).toEqual([
    ['第2课', '第10课', '', null],
    ['第10课', '第2课', '', null],
  ])
})

test.each([
  ['to the left', 400, 199, 1],
  ['to the right', 150, 351, -1],
  ['too short', 400, 200, 0],
  ['from the edge', 80, 500, 0],
])('a swipe %s', (_, from, to, pages) => {
  expect(swipeDirection({ pageX: from, pageY: 300 }, { pageX: to, pageY: 300 })).toBe(pages)
  expect(swipeDirection({ pageX: from, pageY: 300 }, { pageX: to, pageY: 99 })).toBe(0)
})
