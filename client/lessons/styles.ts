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
  copiesPictures,
  either,
  exercise,
  fillIn,
  pages,
  reading,
  size,
  steps,
  symbols,
  text,
  types,
  type When,
} from './styleRows'

/** The style tabs of the lesson dialog: what counts for the lesson's type and for what it shows. */

const others = types(2, 4, 5, 7)

export const hasTexts: When = both(({ Type }) => Type !== lessonTypes.writing, either(asksText, answersText))
export const hasPictures: When = either(pages, both(exercise, either(asksPictures, answersPictures, copiesPictures)))

export const lessonTexts: Fields<LessonForm> = [
  '文字',
  ...text('题目', 1, fillIn),
  ...text('预习总结', 1, both(exercise, asksText)),
  ...text('学习', 2, both(steps, asksText)),
  ...text('复习朗读抄写题目', 3, both(steps, asksText)),
  ...text('题目', 3, both(others, asksText)),
  ...text('复习测试答案', 4, both(steps, answersText)),
  ...text('答案', 4, both(others, answersText)),
  anyColour('完成颜色', 'Fcolor40', either(fillIn, answersText)),
  '效果',
  size('效果字号', 'Fsize5', types(1, 3, 4, 5, 7)),
  colour('效果文字颜色', 'Fcolor5', types(1, 3, 4, 5)),
  size('效果备注字号', 'Fsize6', types(1, 3, 4, 5, 7)),
  colour('效果备注文字颜色', 'Fcolor6', exercise),
  '符号',
  ...symbols(steps),
  '朗读',
  ...reading(),
]

export const lessonPictures: Fields<LessonForm> = [
  '图片',
  ...box('预习总结', 1, both(exercise, asksPictures)),
  ...box('学习', 2, both(steps, asksPictures)),
  ...box('复习朗读抄写题目', 3, both(steps, asksPictures)),
  ...box(
    '抄写题目',
    3,
    both(steps, ({ Txtpic }) => Txtpic === 0, copiesPictures),
  ),
  ...box('题目', 3, both(others, asksPictures)),
  ...box('复习测试答案', 4, both(steps, answersPictures)),
  ...box('答案', 4, both(others, answersPictures)),
  ...box('效果', 5, both(types(1, 4, 5, 7), either(asksPictures, answersPictures))),
  '符号',
  ...symbols(steps),
  '朗读',
  ...reading(types(1, 2, 7)),
]
