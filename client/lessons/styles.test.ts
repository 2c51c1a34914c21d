import { expect, test } from 'vitest'
import type { Fields } from '../kit/fields'
import { type LessonForm, newForm } from './form'
import { hasItemPictures, hasItemTexts, itemPictures, itemTexts } from './itemStyles'
import { hasPictures, hasTexts, lessonPictures, lessonTexts } from './styles'

const lesson = (fields: Partial<LessonForm>) => ({ ...newForm(), ...fields })

/** Returns the labels that a tab offers for a lesson, without those that every lesson has. */
function offered(fields: Fields<LessonForm>, form: LessonForm) {
  const rows = fields.filter((row) => typeof row === 'object')
  return rows.filter(({ when, label }) => when?.(form) && !/符号|朗读进度|轮廓/.test(label)).map(({ label }) => label)
}
const widths = (fields: Fields<LessonForm>, form: LessonForm) => offered(fields, form).filter((label) => label.endsWith('宽度'))

test('the lesson dialog offers the texts that a lesson shows', () => {
  const answers = ['答案字号', '答案颜色', '完成颜色']
  expect(offered(lessonTexts, lesson({ Type: 2 }))).toEqual(['题目字号', '题目颜色', ...answers])
  expect(offered(lessonTexts, lesson({ Type: 7, Txtpic: 1 }))).toEqual([...answers, '效果字号', '效果备注字号'])
  expect(offered(lessonTexts, lesson({ Type: 3 }))).toEqual([
    '题目字号',
    '题目颜色',
    '完成颜色',
    '效果字号',
    '效果文字颜色',
    '效果备注字号',
  ])
  expect(
    [{ Type: 6 }, { Type: 3, Txtpic: 1, Txtpic0: 1 }, { Type: 3, Txtpic: 1 }].map((fields) => hasTexts(lesson(fields))),
  ).toEqual([false, false, true])
})

test('the lesson dialog offers the boxes of the pictures that a lesson shows', () => {
  expect(widths(lessonPictures, lesson({ Type: 1, Txtpic6: 1 }))).toEqual(['抄写题目宽度'])
  expect(widths(lessonPictures, lesson({ Type: 1, Txtpic0: 1 }))).toEqual(['复习测试答案宽度', '效果宽度'])
  expect(widths(lessonPictures, lesson({ Type: 2 }))).toEqual([])
  expect(
    [{ Type: 2 }, { Type: 1 }, { Type: 1, Txtpic6: 2 }, { Type: 3, Txtpic: 1 }].map((fields) => hasPictures(lesson(fields))),
  ).toEqual([true, false, true, false])
})

test('an item offers what it and the learning step on screen make use of', () => {
  const question = { Type: 0, Txtpic: 0, Col3: 0 }
  const pictures = lesson({ Type: 1, Txtpic: 1 })
  expect(widths(itemPictures(question, 0), pictures)).toHaveLength(5)
  expect(widths(itemPictures(question, 6), pictures)).toEqual(['复习朗读抄写题目宽度', '效果宽度'])
  expect(widths(itemPictures(question, 6), lesson({ Type: 1, Txtpic0: 1 }))).toEqual(['抄写题目宽度', '效果宽度'])

  const learning = offered(itemTexts(question, 2), lesson({ Type: 1 }))
  expect(learning.slice(0, 2)).toEqual(['学习字号', '学习颜色'])
  expect(learning.join()).not.toMatch(/预习|复习/)

  const grid = { Type: 1, Txtpic: 2, Col3: 0 }
  expect(offered(itemTexts(grid, 0), lesson({ Type: 2 }))).toContain('答案排列')
  expect(offered(itemPictures({ ...grid, Col3: 3 }, 0), lesson({ Type: 2 }))).toEqual([])
})

test.each([
  ['a reading page', { Type: 2, Txtpic: 2, Col3: 0 }, 2, [false, false]],
  ['a free page', { Type: 3, Txtpic: 2, Col3: 0 }, 2, [true, false]],
  ['a grid of texts', { Type: 4, Txtpic: 0, Col3: 0 }, 7, [true, false]],
  ['a grid of pictures', { Type: 5, Txtpic: 1, Col3: 0 }, 7, [false, true]],
  ['a question to fill in', { Type: 0, Txtpic: 0, Col3: 0 }, 3, [true, false]],
])('%s has the tabs that concern it', (_, item, type, tabs) => {
  const form = lesson({ Type: type })
  expect([hasItemTexts(item, 0)(form), hasItemPictures(item, 0)(form)]).toEqual(tabs)
})
