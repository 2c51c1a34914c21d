import { expect, test } from 'vitest'
import { displays, item0, uses } from '../../records/item0'
import { placeNew, topBelow } from './placement'

test.each([
  { what: 'a first text', element: {}, others: [], expected: { Top0: 20, Top1: 4, Width0: 32.5 } },
  { what: 'a long text', element: { Title: '春'.repeat(15) }, others: [], expected: { Fsize1: 6.1, Top1: 4, Height1: 14 } },
  { what: 'a text after others', element: { Top0: 47 }, others: [20, 27, 40], expected: { Top0: 47 } },
  { what: 'a text in a full window', element: { Top0: 50 }, others: [2, 10, 20, 30, 40], expected: { Top0: 50, Top1: 46.5 } },
  { what: 'a text far down', element: { Top0: 90 }, others: [80], expected: { Top0: 90, Top1: 97 } },
  { what: 'a picture', element: { Txtpic: displays.picture }, others: [22], expected: { Top0: 29, Width0: 20 } },
  {
    what: 'a star',
    element: { Static: uses.star, Title: '★', Top0: 90 },
    others: [],
    expected: { Left0: 94, Top0: 3, Width0: 6 },
  },
])('$what finds its place', ({ element, others, expected }) => {
  const boxes = others.map((Top0) => ({ ...item0, Pictype: 0, Top0 }))
  expect(placeNew({ ...item0, Title: '春天来了呀。', ...element }, boxes, 141)).toMatchObject(expected)
})

test('the lines of a poem stand below one another in the order in which they are made', () => {
  const lines = [{ ...item0, Title: '春晓', Pictype: 0 }]
  for (const Title of ['春眠不觉晓，', '处处闻啼鸟。', '夜来风雨声，', '花落知多少。'])
    lines.push({ ...lines[0]!, ...placeNew({ ...lines[0]!, Title, Top0: topBelow(lines.at(-1)!, 141)! }, lines, 141), Title })
  expect(lines.map(({ Top0 }) => Top0)).toEqual([20, 27, 34, 41, 48])
})
