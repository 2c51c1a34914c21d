import { lessonTypes } from '../../records/lesson'
import type { Fields } from '../kit/fields'
import type { LessonForm } from '../lessons/form'
import { type ItemForm, pageHeights } from './form'
import { anyColour, border, both, boxes, choice, isExercise, kinds, slider, type When } from './fields'

/** The tabs about an item's pictures. `step` is the learning step on screen, 0 for all of them. */

const asksPictures = (lesson: LessonForm) => isExercise(lesson) && lesson.Txtpic > 0
const copiesPictures = ({ Txtpic6 }: LessonForm, step: number) => Txtpic6 > 0 && [0, 6].includes(step)

export const hasDisplay = (lesson: LessonForm, step: number) =>
  kinds(lesson).pages || asksPictures(lesson) || (isExercise(lesson) && copiesPictures(lesson, step))

/** A question on a page has a picture of its own, besides the page's. */
export const hasQuestionPicture = (lesson: LessonForm, item: ItemForm) => kinds(lesson).grid(item) && item.Txtpic > 0

export const pictureFrame = (when?: When): Fields<ItemForm> => [
  anyColour('背景颜色', 'Picbgcolor', when),
  ...border('Picb', when),
]

export function display(lesson: LessonForm, step: number): Fields<ItemForm> {
  const pages = () => kinds(lesson).pages
  const framed = () => asksPictures(lesson) || (lesson.Type === lessonTypes.steps && copiesPictures(lesson, step))
  const aligned = both(pages, ({ Zoom }) => Zoom === 1)
  const height = (fixed: number, hint: string) => ({
    ...slider(
      '页面高度',
      'Bgheight',
      ...pageHeights(fixed),
      1,
      both(pages, ({ Bgfixed }) => Bgfixed === fixed),
    ),
    hint,
  })
  return [
    { ...choice('展示方式', 'Bgfixed', { 滚动: 0, 固定: 1 }, pages), hint: '如果要输出图片或Pdf文件，需选择滚动。' },
    height(0, '页面宽度的百分数'),
    height(1, '视窗高度的百分数'),
    choice('填充方式', 'Zoom', { 拉伸充满: 0, 保持比例: 1 }, pages),
    choice('水平对齐方式', 'Bgx', { 左: 'left', 中: 'center', 右: 'right' }, aligned),
    choice('垂直对齐方式', 'Bgy', { 上: 'top', 中: 'center', 下: 'bottom' }, aligned),
    anyColour('背景颜色', 'Bgcolor', pages),
    ...pictureFrame(framed),
    ...boxes(({ Col3 }) => asksPictures(lesson) && Col3 > 0),
  ]
}
