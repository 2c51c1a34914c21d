import { expect, test } from 'vitest'
import type { Fields } from '../kit/fields'
import { newForm as newLesson } from '../lessons/form'
import { type ItemForm, newForm } from './form'
import { basics, details, words } from './fields'
import { display, hasDisplay, hasQuestionPicture } from './pictureFields'

const item = (given: Partial<ItemForm>) => ({ ...newForm(), ID0: 7, ...given })
const lesson = (Type: number, Txtpic = 0, Txtpic6 = 0) => ({ ...newLesson(), Type, Txtpic, Txtpic6 })

const offered = (fields: Fields<ItemForm>, form: ItemForm) =>
  fields.flatMap((row) => (typeof row === 'object' && (row.when?.(form) ?? true) ? row.label : []))

test.each([
  ['a question of steps', 1, {}, '题目 说明', ['说明首行缩进', '完成颜色', '答案排列'], ['字体', '翻页间隔时间']],
  ['a question to fill in', 3, {}, '题目 答案', ['首行缩进', '边框宽度'], ['完成颜色', '答案排列']],
  ['a question with its own look', 4, { Col3: 2 }, '题目 答案', ['字体', '题目字号', '朗读进度光标颜色'], ['题目宽度']],
  ['a choice', 2, { Type: 1, Txtpic: 1, Col3: 2 }, '题目 说明', ['题目内容', '题目宽度', '翻页间隔时间'], ['题目字号']],
  ['a relation', 7, { Type: 5 }, '题目 答案', ['题目内容', '答案排列'], ['题目宽度', '答题顺序', '字体']],
  [
    'a page to read',
    2,
    { Type: 2, Col3: 2 },
    '页面 说明',
    ['字体', '答题顺序', '完成颜色'],
    ['首行缩进', '边框宽度', '题目字号'],
  ],
])('%s offers what counts for it', (_, type, given, names, some, none) => {
  const [of, form] = [lesson(type), item(given)]
  expect(Object.values(words(of, form)).join(' ')).toBe(names)
  const labels = offered([...basics(of, form), ...details(of, false)], form)
  expect(labels).toEqual(expect.arrayContaining(some))
  expect(labels.filter((label) => none.includes(label))).toEqual([])
})

test('pictures are framed where a question shows them, on the learning step that does', () => {
  const frame = ['背景颜色', '边框宽度']
  expect(offered(display(lesson(4, 1), 14), item({}))).toEqual(frame)
  expect(offered(display(lesson(1, 0, 1), 0), item({ Col3: 2 }))).toEqual(frame)
  expect([0, 6, 3].map((step) => hasDisplay(lesson(1, 0, 1), step))).toEqual([true, true, false])
  expect([hasDisplay(lesson(3, 1), 0), hasDisplay(lesson(2), 1)]).toEqual([false, true])
  expect([1, 2].map((Type) => hasQuestionPicture(lesson(2), item({ Type, Txtpic: 1 })))).toEqual([true, false])
})
