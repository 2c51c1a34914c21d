import type { Item } from '../../records/item'
import { lessonTypes } from '../../records/lesson'
import type { Fields } from '../kit/fields'
import type { LessonForm } from './form'
import {
  answersPictures,
  answersText,
  anyColour,
  asksPictures,
  asksText,
  both,
  box,
  colour,
  columns,
  contents,
  copiesPictures,
  either,
  exercise,
  fillIn,
  orientation,
  pages,
  reading,
  size,
  steps,
  symbols,
  text,
  types,
  type When,
} from './styleRows'

/**
 * The lesson's styles as they are set beside one of its items: those that the item, and the learning step on screen,
 * make use of. Step 0 stands for all.
 */

const answering = types(lessonTypes.sorting, lessonTypes.relations)
const asksOnlyText: When = ({ Txtpic }) => Txtpic === 0
const never: When = () => false

type Styled = Pick<Item, 'Type' | 'Txtpic' | 'Col3'>
const isGrid = ({ Type }: Styled) => [1, 4, 5].includes(Type)

function circumstances(item: Styled, step: number) {
  const at = (...steps: number[]) => !step || steps.includes(step)
  /** The item has no columns, sizes and colours of its own. */
  const plain = !item.Col3
  return { at, plain, grid: both(pages, isGrid(item) && plain) }
}

export const hasItemTexts = (item: Styled, step: number): When =>
  either(
    fillIn,
    both(
      exercise,
      either(
        asksText,
        answersText,
        both(({ Txtpic6 }) => Txtpic6 !== 1, !step || step === 6),
      ),
    ),
    both(pages, item.Type === 3 || (isGrid(item) && item.Txtpic !== 1)),
  )

export const hasItemPictures = (item: Styled, step: number): When =>
  either(
    both(exercise, either(asksPictures, answersPictures, both(copiesPictures, !step || step === 6))),
    both(pages, isGrid(item) && item.Txtpic > 0),
  )

/** How the lesson is laid out. */
function layout(item: Styled, step: number, answers: string): Fields<LessonForm> {
  const { at, grid } = circumstances(item, step)
  return [
    '排列',
    columns('预习总结环节排列', 'Col1', both(exercise, at(1, 8))),
    columns('复习测试环节排列', 'Col2', both(steps, at(3, 4))),
    columns('答题环节排列', 'Col2', both(answering, at(14, 15))),
    columns(answers, 'Col2', grid),
    orientation(1),
    ...contents(both(steps, asksOnlyText, at(6))),
  ]
}

export function itemTexts(item: Styled, step: number): Fields<LessonForm> {
  const { at, plain, grid } = circumstances(item, step)
  const texts = both(exercise, either(asksText, answersText))
  return [
    '文字',
    ...text('题目', 1, fillIn),
    ...text('题目', 3, grid),
    ...text('答案', 4, grid),
    ...text('预习总结', 1, both(exercise, at(1, 8))),
    ...text('学习', 2, both(steps, at(2))),
    ...text('复习朗读抄写题目', 3, both(steps, plain, at(3, 4, 5, 6, 7))),
    ...text('题目', 3, both(answering, plain)),
    ...text('复习测试答案', 4, both(steps, plain, at(3, 4))),
    ...text('答案', 4, both(answering, plain, at(14, 15))),
    anyColour('完成颜色', 'Fcolor40', either(fillIn, grid, both(answering, plain, at(14, 15)))),
    '效果',
    size('效果字号', 'Fsize5', exercise),
    colour('效果文字颜色', 'Fcolor5', either(fillIn, texts)),
    size('效果备注字号', 'Fsize6', exercise),
    colour('效果备注文字颜色', 'Fcolor6', texts),
    '符号',
    ...symbols(exercise, never),
    '朗读',
    ...reading(both(exercise, asksText, plain)),
    ...layout(item, step, '答案排列'),
  ]
}

export function itemPictures(item: Styled, step: number): Fields<LessonForm> {
  const { at, plain, grid } = circumstances(item, step)
  return [
    '图片',
    ...box('题目', 3, grid),
    ...box('答案', 4, grid),
    ...box('预习总结', 1, both(exercise, at(1, 8))),
    ...box('学习', 2, both(steps, at(2))),
    ...box('复习朗读抄写题目', 3, both(steps, plain, asksPictures, at(3, 4, 5, 6, 7))),
    ...box('题目', 3, both(answering, plain, asksPictures)),
    ...box('抄写题目', 3, both(steps, plain, asksOnlyText, at(6))),
    ...box('复习测试答案', 4, both(steps, plain, at(3, 4))),
    ...box('答案', 4, both(answering, plain, answersPictures, at(14, 15))),
    ...box('效果', 5, exercise),
    '符号',
    ...symbols(exercise, never),
    ...layout(item, step, '选择题排列'),
  ]
}
