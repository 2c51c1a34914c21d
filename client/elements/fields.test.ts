import { expect, test } from 'vitest'
import { pageTypes } from '../../records/item'
import { answerKinds, displays, uses } from '../../records/item0'
import { lessonTypes } from '../../records/lesson'
import type { Fields } from '../kit/fields'
import { basicFields, detailFields } from './contentFields'
import { type ElementForm, newForm } from './form'
import { pictureFields } from './pictureFields'
import { hasSecondPicture, type ElementContext, elementContext, showsPicture, showsText, isPositioned } from './context'
import { basicTextFields, detailTextFields } from './textFields'

const { choice, reading, free, ordering } = pageTypes
const onPage = (page: number) => elementContext({ Type: lessonTypes.combined, Txtpic0: displays.text }, { Type: page })
const question = (Type: number, Txtpic0: number = displays.text) => elementContext({ Type, Txtpic0 }, { Type: free })
const element = (overrides: Partial<ElementForm>): ElementForm => ({ ...newForm(), ID0: 7, Static: uses.dynamic, ...overrides })

const visibleLabels = (fields: Fields<ElementForm>, form: ElementForm) =>
  fields.flatMap((row) => (typeof row === 'object' && (row.when?.(form) ?? true) ? row.label : [])).join(' ')

test.each([
  ['an answer of steps', question(lessonTypes.steps), {}, '答案 对错 说明'],
  ['an answer of a relation', question(lessonTypes.relations), {}, '答案 说明'],
  ['a choice', onPage(choice), {}, '用途 答案 对错 说明 题目内容 从题目'],
  ['a picture beside choices', onPage(choice), { Static: uses.static }, '用途 答案 说明 题目内容 链接/页码 主题目'],
  ['a sentence', onPage(reading), { Correct: answerKinds.readAloud }, '用途 题目 说明 题目内容 类型 从题目'],
  [
    'a sentence to complete',
    onPage(reading),
    { Correct: answerKinds.readAloud, Content: '猫' },
    '用途 题目 说明 题目内容 从题目',
  ],
  ['a star that goes', onPage(free), { Static: uses.star, Star0: 0 }, '用途 题目 说明 题目内容 答对以后 几秒后隐藏 链接/页码'],
  ['a medal that comes', onPage(free), { Static: uses.medal }, '用途 题目 说明 题目内容 获得星数 获奖以后 持续（秒） 链接/页码'],
  ['a writing area', onPage(free), { Static: uses.hand }, '用途 题目 说明'],
] as [string, ElementContext, Partial<ElementForm>, string][])('%s is made of little', (_, context, overrides, labels) => {
  expect(visibleLabels(basicFields(context), element(overrides))).toBe(labels)
})

const styles = (context: ElementContext, overrides: Partial<ElementForm>) => {
  const form = element(overrides)
  return `${visibleLabels(basicTextFields(context, 1), form)} ${visibleLabels(detailTextFields(context, 1), form)}`
}
test.each([
  [
    'a sentence',
    onPage(reading),
    { Correct: answerKinds.readAloud },
    ['效果字号', '完成颜色', '效果下划线类型', '效果单元下划线颜色'],
    ['边框颜色'],
  ],
  [
    'a pause that is on',
    onPage(free),
    { Correct: answerKinds.pauseOn },
    ['效果字号', '效果文字颜色'],
    ['完成颜色', '下划线', '朗读'],
  ],
  [
    'a pause that is off',
    onPage(free),
    { Correct: answerKinds.pauseOff },
    ['效果字号', '完成颜色', '朗读单元下划线类型'],
    ['效果单元', '效果下划线'],
  ],
  ['a heading', onPage(reading), { Static: uses.static }, ['字号', '文字间距', '朗读进度光标颜色'], ['效果', '朗读单元下划线']],
  [
    'an answer of steps',
    question(lessonTypes.steps),
    { Txtbwidth: 1 },
    ['背景颜色', '边框颜色', '说明首行缩进'],
    ['字号', '朗读', '文字间距'],
  ],
  ['an answer in order', onPage(ordering), {}, ['背景颜色', '首行缩进'], ['字号', '说明首行缩进', '边框颜色']],
] as [string, ElementContext, Partial<ElementForm>, string[], string[]][])(
  'the text of %s',
  (_, context, overrides, present, absent) => {
    const labels = styles(context, overrides)
    expect([present.filter((label) => !labels.includes(label)), absent.filter((label) => labels.includes(label))]).toEqual([
      [],
      [],
    ])
  },
)

test('what shows no text has no style of text, what stands nowhere no place', () => {
  const has = (context: ElementContext, overrides: Partial<ElementForm>) =>
    [showsText, showsPicture, hasSecondPicture, isPositioned].map((has) => Number(has(context, element(overrides)))).join('')
  expect(has(question(lessonTypes.steps, displays.text), {})).toBe('1000')
  expect(has(question(lessonTypes.steps, displays.picture), {})).toBe('0100')
  expect(has(onPage(choice), { Txtpic: displays.both })).toBe('1100')
  expect(has(onPage(choice), { Txtpic: displays.both, Static: uses.static })).toBe('1101')
  expect(has(onPage(reading), { Txtpic: displays.picture })).toBe('0111')
  expect(has(onPage(free), { Txtpic: displays.both })).toBe('1101')
  expect(has(onPage(free), { Static: uses.hand })).toBe('0011')
})

test('a strip is moved and shaped, a fitted picture aligned', () => {
  const labelsFor = (Zoom: number) => visibleLabels(pictureFields(onPage(free)), element({ Zoom }))
  expect([0, 1, 2].map(labelsFor)).toEqual([
    '填充方式 背景颜色 虚化距离 边框宽度',
    '填充方式 水平对齐方式 垂直对齐方式 背景颜色 虚化距离 边框宽度',
    '填充方式 向左位移 向下位移 高宽比例 背景颜色 边框宽度',
  ])
  expect(visibleLabels(detailFields(onPage(free), false), element({ Content: '猫', Txtpic: displays.both }))).toContain(
    '题目图片处理 题目文字处理',
  )
})
