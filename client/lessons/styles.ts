import { displays } from '../../records/item0'
import { isExercise, lessonTypes } from '../../records/lesson'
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
  gridExercise,
  fillIn,
  pageLesson,
  reading,
  size,
  stepLesson,
  symbols,
  text,
  types,
  type When,
} from './styleRows'

/** The style tabs of the lesson dialog. They offer the styles that apply to the lesson's type and contents. */

/** These lessons have no steps of their own to name in a label, only questions and answers. */
const questionsAndAnswers = either(pageLesson, types(lessonTypes.sorting, lessonTypes.relations))
const anyExercise: When = ({ Type }) => isExercise(Type)
const pagesType = types(lessonTypes.pages)

export const hasTexts: When = both(({ Type }) => Type !== lessonTypes.writing, either(asksText, answersText))
export const hasPictures: When = either(pageLesson, both(gridExercise, either(asksPictures, answersPictures, copiesPictures)))

export const lessonTexts: Fields<LessonForm> = [
  '文字',
  ...text('题目', 1, fillIn),
  ...text('预习总结', 1, both(gridExercise, asksText)),
  ...text('学习', 2, both(stepLesson, asksText)),
  ...text('复习朗读抄写题目', 3, both(stepLesson, asksText)),
  ...text('题目', 3, both(questionsAndAnswers, asksText)),
  ...text('复习测试答案', 4, both(stepLesson, answersText)),
  ...text('答案', 4, both(questionsAndAnswers, answersText)),
  anyColour('完成颜色', 'Fcolor40', either(fillIn, answersText)),
  '效果',
  size('效果字号', 'Fsize5', either(anyExercise, pagesType)),
  colour('效果文字颜色', 'Fcolor5', anyExercise),
  size('效果备注字号', 'Fsize6', either(anyExercise, pagesType)),
  colour('效果备注文字颜色', 'Fcolor6', gridExercise),
  '符号',
  ...symbols(stepLesson),
  '朗读',
  ...reading(),
]

export const lessonPictures: Fields<LessonForm> = [
  '图片',
  ...box('预习总结', 1, both(gridExercise, asksPictures)),
  ...box('学习', 2, both(stepLesson, asksPictures)),
  ...box('复习朗读抄写题目', 3, both(stepLesson, asksPictures)),
  ...box(
    '抄写题目',
    3,
    both(stepLesson, ({ Txtpic }) => Txtpic === displays.text, copiesPictures),
  ),
  ...box('题目', 3, both(questionsAndAnswers, asksPictures)),
  ...box('复习测试答案', 4, both(stepLesson, answersPictures)),
  ...box('答案', 4, both(questionsAndAnswers, answersPictures)),
  ...box('效果', 5, both(either(gridExercise, pagesType), either(asksPictures, answersPictures))),
  '符号',
  ...symbols(stepLesson),
  '朗读',
  ...reading(either(stepLesson, pageLesson)),
]
