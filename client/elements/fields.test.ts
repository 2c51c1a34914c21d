import { expect, test } from 'vitest'
import type { Fields } from '../kit/fields'
import { basics, details } from './contentFields'
import { type ElementForm, newForm } from './form'
import { pictures } from './pictureFields'
import { hasSecondPicture, type ElementContext, elementContext, showsPicture, showsText, isPositioned } from './context'
import { textBasics, textDetails } from './textFields'

const [choice, reading, free, ordering] = [1, 2, 3, 4]
const on = (page: number) => elementContext({ Type: 2, Txtpic0: 0 }, { Type: page })
const question = (Type: number, Txtpic0 = 0) => elementContext({ Type, Txtpic0 }, { Type: 3 })
const element = (given: Partial<ElementForm>): ElementForm => ({ ...newForm(), ID0: 7, Static: 0, ...given })

const offered = (fields: Fields<ElementForm>, form: ElementForm) =>
  fields.flatMap((row) => (typeof row === 'object' && (row.when?.(form) ?? true) ? row.label : [])).join(' ')

test.each([
  ['an answer of steps', question(1), {}, '答案 说明 对错'],
  ['an answer of a relation', question(5), {}, '答案 说明'],
  ['a choice', on(choice), {}, '用途 答案 说明 题目内容 对错 从题目'],
  ['a picture beside choices', on(choice), { Static: 1 }, '用途 答案 说明 题目内容 链接/页码 主题目'],
  ['a sentence', on(reading), { Correct: 2 }, '用途 题目 说明 题目内容 类型 从题目'],
  ['a sentence to complete', on(reading), { Correct: 2, Content: '猫' }, '用途 题目 说明 题目内容 从题目'],
  ['a star that goes', on(free), { Static: 2, Star0: 0 }, '用途 题目 说明 题目内容 答对以后 几秒后隐藏 链接/页码'],
  ['a medal that comes', on(free), { Static: 3 }, '用途 题目 说明 题目内容 获得星数 获奖以后 持续（秒） 链接/页码'],
  ['a writing area', on(free), { Static: 4 }, '用途 题目 说明'],
] as [string, ElementContext, Partial<ElementForm>, string][])('%s is made of little', (_, place, given, labels) => {
  expect(offered(basics(place), element(given))).toBe(labels)
})

const styles = (place: ElementContext, given: Partial<ElementForm>) => {
  const form = element(given)
  return `${offered(textBasics(place), form)} ${offered(textDetails(place), form)}`
}
test.each([
  ['a sentence', on(reading), { Correct: 2 }, ['效果字号', '完成颜色', '效果下划线类型', '效果单元下划线颜色'], ['边框颜色']],
  ['a pause that is on', on(free), { Correct: 4 }, ['效果字号', '效果文字颜色'], ['完成颜色', '下划线', '朗读']],
  ['a pause that is off', on(free), { Correct: 5 }, ['效果字号', '完成颜色', '朗读单元下划线类型'], ['效果单元', '效果下划线']],
  ['a heading', on(reading), { Static: 1 }, ['字号', '文字间距', '朗读进度光标颜色'], ['效果', '朗读单元下划线']],
  ['an answer of steps', question(1), { Txtbwidth: 1 }, ['背景颜色', '边框颜色', '说明首行缩进'], ['字号', '朗读', '文字间距']],
  ['an answer in order', on(ordering), {}, ['背景颜色', '首行缩进'], ['字号', '说明首行缩进', '边框颜色']],
] as [string, ElementContext, Partial<ElementForm>, string[], string[]][])('the text of %s', (_, place, given, some, none) => {
  const labels = styles(place, given)
  expect([some.filter((label) => !labels.includes(label)), none.filter((label) => labels.includes(label))]).toEqual([[], []])
})

test('what shows no text has no style of text, what stands nowhere no place', () => {
  const has = (place: ElementContext, given: Partial<ElementForm>) =>
    [showsText, showsPicture, hasSecondPicture, isPositioned].map((has) => Number(has(place, element(given)))).join('')
  expect(has(question(1, 0), {})).toBe('1000')
  expect(has(question(1, 1), {})).toBe('0100')
  expect(has(on(choice), { Txtpic: 2 })).toBe('1100')
  expect(has(on(choice), { Txtpic: 2, Static: 1 })).toBe('1101')
  expect(has(on(reading), { Txtpic: 1 })).toBe('0111')
  expect(has(on(free), { Txtpic: 2 })).toBe('1101')
  expect(has(on(free), { Static: 4 })).toBe('0011')
})

test('a strip is moved and shaped, a fitted picture aligned', () => {
  const of = (Zoom: number) => offered(pictures(on(free)), element({ Zoom }))
  expect([0, 1, 2].map(of)).toEqual([
    '填充方式 背景颜色 虚化距离 边框宽度',
    '填充方式 水平对齐方式 垂直对齐方式 背景颜色 虚化距离 边框宽度',
    '填充方式 向左位移 向下位移 高宽比例 背景颜色 边框宽度',
  ])
  expect(offered(details(on(free), false), element({ Content: '猫', Txtpic: 2 }))).toContain('题目图片处理 题目文字处理')
})
