/*
 * Builds pages and answers from the default records, lays them out in windows of several shapes,
 * and checks the columns, the font sizes and the filled height. Sizes come back in percent of the
 * window's width, so expected values are ranges rather than exact numbers.
 */
import { expect, test } from 'vitest'
import { newElement, newPage, pageTypes } from '../../records/item'
import { displays, item0ReplyFields } from '../../records/item0'
import { type Lesson, lesson } from '../../records/lesson'
import { pageQuestionLayout } from './pageQuestion'

const pane = (width: number, height: number) => ({ width, height, width0: width, scrollWidth: 21 })
/**
 * Wide and upright windows take different paths: only a wide one may keep its first columns
 * without trying others.
 */
const [tablet, upright] = [pane(1024, 718), pane(768, 974)]
const photo = { Txtpic: displays.both, Pictype1: 1, Picwidth1: 400, Picheight1: 300 }

/**
 * `more` overrides fields of the page and `own` those of the lesson, so each case names just what
 * differs from the defaults.
 */
function layoutOf(window: typeof tablet, titles: string[], more: object = {}, own: object = {}) {
  const page = { ...newPage, ...item0ReplyFields, Type: pageTypes.choice, Title: '这是什么动物？', ...more }
  const answers = titles.map((Title) => ({ ...newElement, ...item0ReplyFields, Title }))
  return pageQuestionLayout(window, { ...lesson, ...own } as Lesson, page as never, answers as never)
}
const words = ['白色大鹅', '小小鸭子', '黑色天鹅']

// Six words in four columns would leave two places empty, which lowers their score by the factor 1
// - 0.4 * 2 / 4 = 0.8; three columns fill both rows.
test.each([
  ['single characters keep the first size', tablet, ['鹅', '鸭'], {}, 2, 10],
  ['words stand beside each other, and none is broken', tablet, words, {}, 3, 6.7],
  ['an upright window has room for larger ones', upright, words, {}, 1, 16],
  ['no place in the last row stays empty', tablet, ['燕子', '小鱼', '蝴蝶', '小兔', '小猫', '小狗'], {}, 3, 10],
  ['a sum is not broken', tablet, ['3 + 5 = 【?】', '10 - 2 = 【?】', '5'], {}, 3, 4.4],
  ['sentences stand below each other', tablet, ['他七岁的时候写的', '他二十岁的时候写的', '没有人知道'], {}, 1, 10],
  ['the columns chosen for a page stay', upright, words, { Col3: 3 }, 3, 6.7],
  ['a size that was raised enlarges', tablet, words, { Col3: 3, Fsize4: 15 }, 3, 10],
])('%s', (_, window, titles, page, cols, size) => {
  const layout = layoutOf(window, titles, page)
  expect(layout.cols).toBe(cols)
  expect(layout.answer.size).toBeGreaterThan(0.9 * size)
  expect(layout.answer.size).toBeLessThan(1.1 * size)
})

test.each([
  ['words', tablet, words, {}],
  ['many', pane(1366, 575), [...words, ...words, '鹅', '鸭'], {}],
  ['sentences, on a phone on its side', pane(844, 340), ['他七岁的时候写的', '他二十岁的时候写的', '没有人知道'], {}],
  ['six sentences, on a phone on its side', pane(844, 340), Array.from('123456', (each) => `${each}他二十岁的时候写的`), {}],
  ['with a photo, on a phone on its side', pane(844, 340), words, photo],
])('a question and its answers fill the window, and no more: %s', (_, window, titles, more) => {
  const { cols, question, answer } = layoutOf(window, titles, more)
  // `least` is a height in percent of the width, hence the conversion by `window.width`. Only the
  // layout on cards returns it. The gaps between rows are not counted.
  const height = ((question.least! + Math.ceil(titles.length / cols) * answer.least!) * window.width) / 100
  expect(height).toBeGreaterThan(0.55 * window.height)
  expect(height).toBeLessThan(window.height - 56)
})

test('cards stand in no more columns than the author has chosen for the lesson', () => {
  const five = ['燕子', '小鱼', '蝴蝶', '小兔', '小猫']
  // With the default `Col2` up to six columns are tried; another value becomes the upper limit.
  expect(layoutOf(pane(1366, 575), five).cols).toBe(5)
  expect(layoutOf(pane(1366, 575), five, {}, { Col2: 2 }).cols).toBe(2)
})

test("a question's photo can be seen, and a higher box enlarges it", () => {
  // Boxes below 40 grow two thirds of the way there: 7 becomes at most (7 + 2 * 40) / 3 = 29, and
  // 12 about 30.7, while 60 stays.
  const heights = [7, 12, 60].map((Psizeh3) => layoutOf(tablet, words, { ...photo, Col3: 3, Psizeh3 }).question.height)
  expect(heights[0]).toBeGreaterThan(25)
  expect(heights[1]).toBeGreaterThan(heights[0]!)
  expect(heights[2]).toBe(60)
})
