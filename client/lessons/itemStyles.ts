import { displays, hasPicture, hasText } from '../../records/item0'
import { isFreePage, isPlacedPage, type Item } from '../../records/item'
import { lessonTypes } from '../../records/lesson'
import { stepKinds } from '../../records/lessonstep'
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
  gridExercise,
  fillIn,
  orientation,
  pageLesson,
  reading,
  size,
  stepLesson,
  symbols,
  text,
  types,
  type When,
} from './styleRows'

/**
 * The lesson's style tabs in the item dialog. They offer only the styles that the item and the learning step on screen
 * use. Step 0 stands for all steps.
 */

const { preview, learn: learning, review, test, readAloud, copy: copying, dictation, summary } = stepKinds
const reviewAndTest = [review, test]
const questionSteps = [...reviewAndTest, readAloud, copying, dictation]
/** The designer's own numbers for the sorting and relations steps. */
const sortAndRelate = [14, 15]

const sortingOrRelations = types(lessonTypes.sorting, lessonTypes.relations)
const asksOnlyText: When = ({ Txtpic }) => Txtpic === displays.text
const never: When = () => false

type StyledItem = Pick<Item, 'Type' | 'Txtpic' | 'Col3'>
const isGrid = ({ Type }: StyledItem) => !isPlacedPage(Type)

function conditionsFor(item: StyledItem, step: number) {
  const at = (...steps: number[]) => !step || steps.includes(step)
  /** The item has no columns, sizes and colours of its own. */
  const inheritsStyle = !item.Col3
  return { at, inheritsStyle, grid: both(pageLesson, isGrid(item) && inheritsStyle) }
}

export const hasItemTexts = (item: StyledItem, step: number): When =>
  either(
    fillIn,
    both(
      gridExercise,
      either(
        asksText,
        answersText,
        both(({ Txtpic6 }) => hasText(Txtpic6), !step || step === copying),
      ),
    ),
    both(pageLesson, isFreePage(item.Type) || (isGrid(item) && hasText(item.Txtpic))),
  )

export const hasItemPictures = (item: StyledItem, step: number): When =>
  either(
    both(gridExercise, either(asksPictures, answersPictures, both(copiesPictures, !step || step === copying))),
    both(pageLesson, isGrid(item) && hasPicture(item.Txtpic)),
  )

/** Returns the rows for columns, orientation and contents. */
function layout(item: StyledItem, step: number, answersLabel: string): Fields<LessonForm> {
  const { at, grid } = conditionsFor(item, step)
  return [
    '排列',
    columns('预习总结环节排列', 'Col1', both(gridExercise, at(preview, summary))),
    columns('复习测试环节排列', 'Col2', both(stepLesson, at(...reviewAndTest))),
    columns('答题环节排列', 'Col2', both(sortingOrRelations, at(...sortAndRelate))),
    columns(answersLabel, 'Col2', grid),
    orientation({ optional: false }),
    ...contents(both(stepLesson, asksOnlyText, at(copying))),
  ]
}

export function itemTexts(item: StyledItem, step: number): Fields<LessonForm> {
  const { at, inheritsStyle, grid } = conditionsFor(item, step)
  const texts = both(gridExercise, either(asksText, answersText))
  return [
    '文字',
    ...text('题目', 1, fillIn),
    ...text('题目', 3, grid),
    ...text('答案', 4, grid),
    ...text('预习总结', 1, both(gridExercise, at(preview, summary))),
    ...text('学习', 2, both(stepLesson, at(learning))),
    ...text('复习朗读抄写题目', 3, both(stepLesson, inheritsStyle, at(...questionSteps))),
    ...text('题目', 3, both(sortingOrRelations, inheritsStyle)),
    ...text('复习测试答案', 4, both(stepLesson, inheritsStyle, at(...reviewAndTest))),
    ...text('答案', 4, both(sortingOrRelations, inheritsStyle, at(...sortAndRelate))),
    anyColour('完成颜色', 'Fcolor40', either(fillIn, grid, both(sortingOrRelations, inheritsStyle, at(...sortAndRelate)))),
    '效果',
    size('效果字号', 'Fsize5', gridExercise),
    colour('效果文字颜色', 'Fcolor5', either(fillIn, texts)),
    size('效果备注字号', 'Fsize6', gridExercise),
    colour('效果备注文字颜色', 'Fcolor6', texts),
    '符号',
    ...symbols(gridExercise, never),
    '朗读',
    ...reading(both(gridExercise, asksText, inheritsStyle)),
    ...layout(item, step, '答案排列'),
  ]
}

export function itemPictures(item: StyledItem, step: number): Fields<LessonForm> {
  const { at, inheritsStyle, grid } = conditionsFor(item, step)
  return [
    '图片',
    ...box('题目', 3, grid),
    ...box('答案', 4, grid),
    ...box('预习总结', 1, both(gridExercise, at(preview, summary))),
    ...box('学习', 2, both(stepLesson, at(learning))),
    ...box('复习朗读抄写题目', 3, both(stepLesson, inheritsStyle, asksPictures, at(...questionSteps))),
    ...box('题目', 3, both(sortingOrRelations, inheritsStyle, asksPictures)),
    ...box('抄写题目', 3, both(stepLesson, inheritsStyle, asksOnlyText, at(copying))),
    ...box('复习测试答案', 4, both(stepLesson, inheritsStyle, at(...reviewAndTest))),
    ...box('答案', 4, both(sortingOrRelations, inheritsStyle, answersPictures, at(...sortAndRelate))),
    ...box('效果', 5, gridExercise),
    '符号',
    ...symbols(gridExercise, never),
    ...layout(item, step, '选择题排列'),
  ]
}
