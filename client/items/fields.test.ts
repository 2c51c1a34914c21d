/*
 * Checks which labels the item dialog shows for a given pair of lesson and item. The helpers build
 * both forms from their blank versions, so a case states just what differs. Rows from the field
 * functions are then reduced to visible labels by running their conditions, with no component
 * mounted.
 */
import { expect, test } from 'vitest'
import { pageTypes } from '../../records/item'
import { displays } from '../../records/item0'
import { lessonTypes } from '../../records/lesson'
import type { Fields } from '../kit/fields'
import { newForm as newLesson } from '../lessons/form'
import { type ItemForm, newForm } from './form'
import { basicFields, detailFields, itemLabels } from './fields'
import { displayFields, hasDisplay, hasQuestionPicture } from './pictureFields'

const { steps, combined, fillIn, sorting, pages } = lessonTypes
const { choice, reading, relation } = pageTypes

const item = (overrides: Partial<ItemForm>) => ({ ...newForm(), ID0: 7, ...overrides })
const lesson = (Type: number, Txtpic: number = displays.text, Txtpic6: number = displays.text) => ({
  ...newLesson(),
  Type,
  Txtpic,
  Txtpic6,
})

/**
 * A row without a condition counts as visible. Bare strings and hidden rows become empty arrays,
 * which flatMap drops.
 */
const visibleLabels = (fields: Fields<ItemForm>, form: ItemForm) =>
  fields.flatMap((row) => (typeof row === 'object' && (row.when?.(form) ?? true) ? row.label : []))

// Columns are name, lesson type, item overrides, title and content labels, labels that must show,
// labels that must not. The page to read has Col3 2 and still lacks 题目字号, because a placed page is
// not on a grid and so has no styles of its own.
test.each([
  ['a question of steps', steps, {}, '题目 说明', ['说明首行缩进', '完成颜色', '答案排列'], ['字体', '翻页间隔时间']],
  ['a question to fill in', fillIn, {}, '题目 答案', ['首行缩进', '边框宽度'], ['完成颜色', '答案排列']],
  ['a question with its own look', sorting, { Col3: 2 }, '题目 答案', ['字体', '题目字号', '朗读进度光标颜色'], ['题目宽度']],
  [
    'a choice',
    combined,
    { Type: choice, Txtpic: displays.picture, Col3: 2 },
    '题目 说明',
    ['题目内容', '题目宽度', '翻页间隔时间'],
    ['题目字号'],
  ],
  ['a relation', pages, { Type: relation }, '题目 答案', ['题目内容', '答案排列'], ['题目宽度', '答题顺序', '字体']],
  [
    'a page to read',
    combined,
    { Type: reading, Col3: 2 },
    '页面 说明',
    ['字体', '答题顺序', '完成颜色'],
    ['首行缩进', '边框宽度', '题目字号'],
  ],
])('%s offers what counts for it', (_, type, overrides, names, present, absent) => {
  const [lessonForm, form] = [lesson(type), item(overrides)]
  expect(Object.values(itemLabels(lessonForm, form)).join(' ')).toBe(names)
  const labels = visibleLabels([...basicFields(lessonForm, form), ...detailFields(lessonForm, false)], form)
  expect(labels).toEqual(expect.arrayContaining(present))
  // Comparing the filtered list with an empty one makes a failure print the labels that should be
  // hidden.
  expect(labels.filter((label) => absent.includes(label))).toEqual([])
})

test('pictures are framed where a question shows them, on the learning step that does', () => {
  const frame = ['背景颜色', '边框宽度']
  expect(visibleLabels(displayFields(lesson(sorting, displays.picture), 14), item({}))).toEqual(frame)
  // The frame comes from the copied pictures here. Size fields stay hidden despite Col3 2, since
  // the questions themselves show text.
  expect(visibleLabels(displayFields(lesson(steps, displays.text, displays.picture), 0), item({ Col3: 2 }))).toEqual(frame)
  // Step 0 stands for all steps, so it passes as the copying step does; step 3 is neither.
  expect([0, 6, 3].map((step) => hasDisplay(lesson(steps, displays.text, displays.picture), step))).toEqual([true, true, false])
  expect([hasDisplay(lesson(fillIn, displays.picture), 0), hasDisplay(lesson(combined), 1)]).toEqual([false, true])
  expect([choice, reading].map((Type) => hasQuestionPicture(lesson(combined), item({ Type, Txtpic: displays.picture })))).toEqual(
    [true, false],
  )
})
