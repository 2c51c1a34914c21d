/*
 * Feeds small pages of texts, pictures and writing areas to the layout functions and compares the
 * boxes that come back. Neighbours are spread from `item0`, so they share its column and, unless a
 * case says otherwise, its height of 7. Some cases chain functions: `placeLines` lays out a line
 * before `titleOver` judges it, and each line of the poem starts from the one placed before it.
 */
import { expect, test } from 'vitest'
import { displays, item0, uses } from './item0'
import { seqsInOrder } from './order'
import { keepClear, placeLines, placeNew, placePicture, seqAmong, titleOver, topBelow } from './placement'

const text = (Top0: number) => ({ ...item0, Pictype: 0, Top0 })
const area = (Top0: number) => ({ ...text(Top0), Static: uses.hand, Height0: 20 })

// In the full window, boxes 7 high leave gaps of at most 3, so the effect face goes below the
// text, at 50 + 7 = 57.
test.each([
  { what: 'a first text', element: {}, others: [], expected: { Top0: 20, Top1: 4, Width0: 32.5 } },
  { what: 'a long text', element: { Title: '春'.repeat(15) }, others: [], expected: { Fsize1: 6.1, Top1: 4, Height1: 14 } },
  { what: 'a text after others', element: { Top0: 47 }, others: [20, 27, 40], expected: { Top0: 47 } },
  {
    what: 'a text in a full window',
    element: { Top0: 50 },
    others: [2, 10, 20, 30, 40],
    expected: { Top0: 50, Top1: 57 },
  },
  { what: 'a text far down', element: { Top0: 90 }, others: [80], expected: { Top0: 90, Top1: 97 } },
  { what: 'a picture', element: { Txtpic: displays.picture }, others: [22], expected: { Top0: 29, Width0: 20 } },
  {
    what: 'a star',
    element: { Static: uses.star, Title: '★', Top0: 90 },
    others: [],
    expected: { Left0: 94, Top0: 3, Width0: 6 },
  },
])('$what finds its place', ({ element, others, expected }) => {
  const boxes = others.map(text)
  expect(placeNew({ ...item0, Title: '春天来了呀。', ...element }, boxes, 141)).toMatchObject(expected)
})

test('a title stands in the middle beside a picture', () => {
  // A height other than the default keeps `heightOf` from taking the picture for a square.
  const picture = { ...text(11), Txtpic: displays.picture, Height0: 30 }
  expect(placeNew({ ...item0, Title: '春天' }, [picture], 141)).toMatchObject({ Left0: 43.75, Width0: 12.5 })
})

test.each([
  { what: 'the only text becomes the title', top: 2 },
  { what: 'a text that was moved stays', moved: { Top0: 30 } },
  { what: 'one too long to stand above it stays', Title: '春'.repeat(40) },
  { what: 'several texts stay', others: [text(40)] },
])('under the first picture of a page $what', ({ top, moved, Title = '春天来了', others = [] }) => {
  const line = { ...text(20), Title }
  // `titleOver` lays the text out again as if it were alone, and takes any difference for a move
  // by the author. The line therefore needs exactly that layout first, with `moved` applied last.
  Object.assign(line, placeLines([line], [], 141)[0], moved)
  const picture = { ...text(0), Txtpic: displays.picture, ...placePicture(3 / 4, [], 141) }
  expect(titleOver(picture, [line, ...others], 141)?.Top0).toBe(top)
})

// Letters shrink from 5 in steps of 0.1, and at each size the old width is tried before the wider
// one. Neighbours at 20 and 60 leave no room to widen the default box, which spans 40 to 60, so
// the text shrinks until it ends by 27.
test.each([
  { what: 'stays while it has room', below: 40, beside: [], expected: { Fsize0: 5 } },
  { what: 'gets wider above the next line', below: 27, beside: [], expected: { Fsize0: 5, Left0: 23.75, Width0: 52.5 } },
  { what: 'gets smaller between two others', below: 27, beside: [20, 60], expected: { Fsize0: 2.9 } },
])('a text that has become longer $what', ({ below, beside, expected }) => {
  const others = [text(below), ...beside.map((Left0) => ({ ...text(20), Left0 }))]
  expect(keepClear({ ...text(20), Title: '秋天来了，树叶黄了。' }, '秋天', others)).toEqual(expected)
})

test('the lines of a poem stand below one another in the order in which they are made', () => {
  const lines = [{ ...item0, Title: '春晓', Pictype: 0 }]
  for (const Title of ['春眠不觉晓，', '处处闻啼鸟。', '夜来风雨声，', '花落知多少。'])
    lines.push({ ...lines[0]!, ...placeNew({ ...lines[0]!, Title, Top0: topBelow(lines.at(-1)!, 141)! }, lines, 141), Title })
  expect(lines.map(({ Top0 }) => Top0)).toEqual([20, 27, 34, 41, 48])
})

// Four lines on a page 20 high get 20 / 4 = 5 each instead of 7. On the page of 35, the others end
// at 20, and three lines share the remaining 15, again 5 apart.
test.each([
  { count: 3, height: 141, others: [], tops: [20, 27, 34], effect: 4 },
  { count: 3, height: 30, others: [], tops: [2, 9, 16], effect: 'its own place' },
  { count: 4, height: 20, others: [], tops: [0, 5, 10, 15], effect: 'its own place' },
  { count: 2, height: 141, others: [20, 27], tops: [34, 41], effect: 4 },
  { count: 3, height: 35, others: [2, 8, 13], tops: [20, 25, 30], effect: 'its own place' },
  { count: 4, height: 141, others: [], tops: [13, 20, 27, 34], effect: 'its own place' },
  { count: 8, height: 141, others: [], tops: [2, 9, 16, 23, 30, 37, 44, 51], effect: 'its own place' },
])('$count lines stand below $others.length others on a page that is $height high', ({ count, height, others, tops, effect }) => {
  const boxes = others.map(text)
  const lines = placeLines(
    Array.from({ length: count }, () => ({ ...item0, Title: '鹅鹅鹅' })),
    boxes,
    height,
  )
  expect(lines.map(({ Top0 }) => Top0)).toEqual(tops)
  // Without a free place near the whole block, each effect face takes its display face's box, so
  // `tops` holds for both.
  expect(lines.map(({ Top1 }) => Top1)).toEqual(effect === 4 ? lines.map(() => 4) : tops)
})

// The area begins at 20, so a text 7 high stands above it at 13. Where that is taken, it goes
// below, at 20 + 20 = 40.
test.each([
  { what: 'above it', others: [area(20)], top: 13 },
  { what: 'between a title and the area', others: [text(2), area(20)], top: 13 },
  { what: 'below it where nothing is free above', others: [text(13), area(20)], top: 40 },
])('a text that says what to write in an area stands $what', ({ others, top }) => {
  const [line] = placeLines([{ ...item0, Title: '写一写：月' }], others, 141)
  expect(line!.Top0).toBe(top)
  expect(placeNew({ ...item0, Title: '写一写：月' }, others, 141).Top0).toBe(top)
})

test('lines that begin to be read, in whatever order, are read from top to bottom', () => {
  const lines = [20, 27, 34, 41].map((Top0, ID) => ({ ID, Left0: 40, Top0, Seq: 10 }))
  let read: typeof lines = []
  // The lowest line joins second, so the last two have to be numbered in before it.
  for (const index of [0, 3, 1, 2]) {
    read.push({ ...lines[index]!, Seq: seqAmong(lines[index]!, read) })
    read = seqsInOrder(read.map((line) => ({ ...line, Pid: 1, Static: 0 }))).map(([line, Seq]) => ({ ...line, Seq }))
  }
  expect(read.map(({ ID }) => ID)).toEqual([0, 1, 2, 3])
})
