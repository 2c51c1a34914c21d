import { hasPicture, pictureFits } from '../../records/item0'
import { lessonTypes } from '../../records/lesson'
import { stepKinds } from '../../records/lessonstep'
import type { Fields } from '../kit/fields'
import type { LessonForm } from '../lessons/form'
import { type ItemForm, pageHeightRange } from './form'
import { anyColour, border, both, sizeFields, choice, isGridExercise, itemTraits, slider, type When } from './fields'

/** The fields of an item's picture tabs. `step` is the learning step on screen, 0 for all of them. */

const hasPictureQuestions = (lesson: LessonForm) => isGridExercise(lesson) && hasPicture(lesson.Txtpic)
/** A question's answers can be made from it, so it has a picture too where only they show one. */
const hasPictures = (lesson: LessonForm) => hasPictureQuestions(lesson) || (isGridExercise(lesson) && hasPicture(lesson.Txtpic0))
const copiesPictures = ({ Txtpic6 }: LessonForm, step: number) => hasPicture(Txtpic6) && (!step || step === stepKinds.copy)

export const hasDisplay = (lesson: LessonForm, step: number) =>
  itemTraits(lesson).pages || hasPictures(lesson) || (isGridExercise(lesson) && copiesPictures(lesson, step))

/** A question on a grid page has a picture of its own, besides the page's background. */
export const hasQuestionPicture = (lesson: LessonForm, item: ItemForm) => itemTraits(lesson).grid(item) && hasPicture(item.Txtpic)

export const pictureFrame = (when?: When): Fields<ItemForm> => [
  anyColour('背景颜色', 'Picbgcolor', when),
  ...border('Picb', when),
]

export function displayFields(lesson: LessonForm, step: number): Fields<ItemForm> {
  const pages = () => itemTraits(lesson).pages
  const framed = () => hasPictureQuestions(lesson) || (lesson.Type === lessonTypes.steps && copiesPictures(lesson, step))
  const aligned = both(pages, ({ Zoom }) => Zoom === pictureFits.contain)
  const height = (field: 'Bgheight' | 'fixedHeight', fixed: number, hint: string) => ({
    ...slider(
      '页面高度',
      field,
      ...pageHeightRange(fixed),
      1,
      both(pages, ({ Bgfixed }) => Bgfixed === fixed),
    ),
    hint,
  })
  return [
    { ...choice('展示方式', 'Bgfixed', { 滚动: 0, 固定: 1 }, pages), hint: '如果要输出图片或Pdf文件，需选择滚动。' },
    height('Bgheight', 0, '页面宽度的百分数'),
    height('fixedHeight', 1, '视窗高度的百分数'),
    choice('填充方式', 'Zoom', { 拉伸充满: pictureFits.stretch, 保持比例: pictureFits.contain }, pages),
    choice('水平对齐方式', 'Bgx', { 左: 'left', 中: 'center', 右: 'right' }, aligned),
    choice('垂直对齐方式', 'Bgy', { 上: 'top', 中: 'center', 下: 'bottom' }, aligned),
    anyColour('背景颜色', 'Bgcolor', pages),
    ...pictureFrame(framed),
    ...sizeFields(({ Col3 }) => hasPictureQuestions(lesson) && Col3 > 0),
  ]
}
