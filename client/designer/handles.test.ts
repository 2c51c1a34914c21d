import { expect, test } from 'vitest'
import { sticks } from '../kit/box'
import { freeHandles } from './handles'

const page = { width: 1200, height: 1700 }
const line = { left: 400, top: 400, width: 400, height: 80 }
const [above, below] = [
  { ...line, top: 320 },
  { ...line, top: 480 },
]
const beside = [
  { ...line, left: 0 },
  { ...line, left: 800 },
]

test.each([
  ['alone', line, [], { sticks, turn: 'right' }],
  ['in a poem', line, [above, below], { sticks: ['tl', 'tr', 'mr', 'br', 'bl', 'ml'], turn: 'right' }],
  ['in a row', line, beside, { sticks: ['tl', 'tm', 'tr', 'br', 'bm', 'bl'], turn: 'bottom' }],
  ['at the right edge', { ...line, left: 800 }, [], { sticks, turn: 'left' }],
  ['upright between two lines', { ...line, angle: 90 }, beside, { sticks, turn: 'right' }],
  ['on a picture', line, [{ left: 300, top: 200, width: 700, height: 600 }], { sticks: ['br'], inside: true, turn: 'inside' }],
  [
    'small, on a picture',
    { ...line, width: 60 },
    [{ left: 300, top: 200, width: 700, height: 600 }],
    { sticks: [], turn: undefined },
  ],
])('the handles of a line that stands %s lie on no other', (_, box, others, expected) =>
  expect(freeHandles(box, others, page, 16, 22)).toMatchObject(expected),
)
