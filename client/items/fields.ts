/*
 * Describes the rows of the item dialog as data: label, field, control and the condition under
 * which a row shows. The lesson's type is read when a list is built, while most conditions read
 * the item each time they run, so rows appear and vanish as the form changes. itemTraits supplies
 * the conditions that the lists share, and itemLabels names the title and content. The builders,
 * border and sizeFields also serve the picture tabs, which keeps both sets of rows under the same
 * conditions.
 */
import { type GridPage, gridPages, isPlacedPage } from '../../records/item'
import { hasPicture, hasText } from '../../records/item0'
import { isPageLesson, lessonTypes } from '../../records/lesson'
import { isOneOf } from '../../records/record'
import { sysNodes } from '../../records/sys'
import type { Fields } from '../kit/fields'
import { fieldBuilders } from '../kit/fieldBuilders'
import type { LessonForm } from '../lessons/form'
import { displayOptions } from '../lessons/styleRows'
import type { ItemForm } from './form'

export type When = (item: ItemForm) => boolean

/**
 * Binding the builders to ItemForm once lets the compiler check the field names passed to them,
 * here and in the picture tabs.
 */
export const { both, slider, colour, anyColour, choice } = fieldBuilders<ItemForm>()

/** The lesson's questions show their answers in a grid. That is every exercise but fill-in, whose answers are typed. */
export const isGridExercise = ({ Type }: LessonForm) =>
  isOneOf([lessonTypes.steps, lessonTypes.sorting, lessonTypes.relations], Type)

/** Returns the conditions that tell a question, a page with placed elements and a page with an answer grid apart. */
export function itemTraits(lesson: LessonForm) {
  // This is fixed for the returned conditions, so they must be made anew for a lesson of another
  // type. The item's Type is read at each call instead.
  const pages = isPageLesson(lesson.Type)
  const placed: When = ({ Type }) => pages && isPlacedPage(Type)
  // Outside a page lesson both placed and grid are false, whatever Type the item holds. Code that
  // needs "not a placed page" must therefore use inBox, which is true for plain questions too.
  const grid: When = ({ Type }) => pages && !isPlacedPage(Type)
  const onGrid: When = (item) => isGridExercise(lesson) || grid(item)
  /** A question with its own column count also has its own styles, instead of the lesson's. */
  const hasOwnStyles = both(onGrid, ({ Col3 }) => Col3 > 0)
  // A grid page decides for itself whether it shows text or pictures; a plain question follows its
  // lesson. With Col3 at 2, this choice settles whether font sizes or picture sizes are offered.
  const displayOf = (item: ItemForm) => (grid(item) ? item.Txtpic : lesson.Txtpic)
  return {
    pages,
    placed,
    grid,
    onGrid,
    hasOwnStyles,
    inBox: ((item) => !placed(item)) as When,
    ownTexts: both(hasOwnStyles, (item) => hasText(displayOf(item))),
    ownPictures: both(hasOwnStyles, (item) => hasPicture(displayOf(item))),
  }
}

/** Whether the content of such a page is its answer. Elsewhere it is a note. */
const holdsAnswer: Record<GridPage, boolean> = {
  [gridPages.choice]: false,
  [gridPages.ordering]: true,
  [gridPages.relation]: true,
}

/** Returns the labels of the item's title and content. */
export function itemLabels(lesson: LessonForm, { Type }: Pick<ItemForm, 'Type'>) {
  const pages = isPageLesson(lesson.Type)
  // A page type that is no key of holdsAnswer, such as reading, yields undefined despite the cast,
  // and so gets the label for a note. In other lessons the item's Type plays no part.
  const contentIsAnswer = pages
    ? holdsAnswer[Type as GridPage]
    : isOneOf([lessonTypes.fillIn, lessonTypes.sorting, lessonTypes.relations], lesson.Type)
  return { title: pages && isPlacedPage(Type) ? '页面' : '题目', content: contentIsAnswer ? '答案' : '说明' }
}

/** Returns the fields that are always on screen. */
export function basicFields(lesson: LessonForm, item: ItemForm): Fields<ItemForm> {
  // Title label, control and hint are worked out here and not in a condition. The list has to be
  // built again when the item's Type or ID0 changes, or these would stay as they were.
  const { pages, placed, grid } = itemTraits(lesson)
  const { title, content } = itemLabels(lesson, item)
  const titleHint = () => {
    if (placed(item)) return '只是页面的名字。文字和图片放在页面上。'
    // The hint goes away once the page is stored and ID0 is above 0. A plain question gets none.
    return grid(item) && !item.ID0 ? '答案在下一步新建。' : undefined
  }
  return [
    { label: '类型', field: 'Type', as: 'radio', sys: sysNodes.pageTypes, when: () => pages },
    { label: title, field: 'Title', as: placed(item) ? 'text' : 'long', max: 500, hint: titleHint() },
    { label: content, field: 'Content', as: 'long', max: 500 },
    choice('题目内容', 'Txtpic', displayOptions, grid),
    choice('答题顺序', 'Ano', { 顺序: 1, 随机: 0 }, placed),
    { label: '背景图片', field: 'createitem0', when: ({ ID0 }) => pages && !ID0 },
  ]
}

/**
 * The kind completes the field names: 'Txtb' gives Txtbwidth, Txtbstyle and Txtbcolor. These names
 * must exist for both kinds in ItemForm.
 */
export const border = (kind: 'Txtb' | 'Picb', when?: When): Fields<ItemForm> => {
  // At width 0 just the slider shows, since style and colour would have no effect. The slider
  // keeps the outer condition alone; under hasBorder it would vanish at 0 and the border could not
  // be brought back.
  const hasBorder = both(when ?? true, (item) => item[`${kind}width`] > 0)
  return [
    slider('边框宽度', `${kind}width`, 0, 30, 1, when),
    {
      label: '边框类型',
      field: `${kind}style`,
      as: 'select',
      sys: sysNodes.lineStyles,
      placeholder: '选择边框类型',
      when: hasBorder,
    },
    anyColour('边框颜色', `${kind}color`, hasBorder),
  ]
}

export const sizeFields = (when: When) => [
  slider('题目宽度', 'Psizew3', 1, 100, 1, when),
  slider('题目高度', 'Psizeh3', 1, 100, 1, when),
  slider('答案宽度', 'Psizew4', 1, 100, 1, when),
  slider('答案高度', 'Psizeh4', 1, 100, 1, when),
]

/** Returns the folded fields, whose defaults seldom need changing. Sizes are in percent of the window. */
export function detailFields(lesson: LessonForm, isAdministrator: boolean): Fields<ItemForm> {
  // Nothing here reads the item directly, so unlike the basic fields this list can be kept while
  // the item changes. It depends on the lesson and on the user's role.
  const { pages, placed, onGrid, hasOwnStyles, inBox, ownTexts, ownPictures } = itemTraits(lesson)
  const hasNotes = () => lesson.Type === lessonTypes.steps
  // A placed page takes a font whatever its Col3 is. A question or grid page needs a column count
  // above 0, as it otherwise follows the lesson.
  const withFont: When = (item) => placed(item) || hasOwnStyles(item)
  // The bare strings divide the rows into groups and carry no condition. In the last row, an
  // administrator sees and edits the ID even before the item is stored; others see it fixed, and
  // once ID0 is above 0.
  return [
    '播放',
    slider('翻页间隔时间', 'Staytime', 0, 600, 1, () => pages),
    slider('朗读开始间隔时间', 'Staytime1', 0, 600, 1, () => pages),
    '答案',
    {
      label: '答案排列',
      field: 'Col3',
      as: 'slider',
      min: 0,
      max: 10,
      stops: true,
      when: onGrid,
      hint: '每行答案个数。0 与课程相同，大于 0 时题目有自己的样式。',
    },
    '题目样式',
    colour('题目颜色', 'Fcolor3', ownTexts),
    colour('答案颜色', 'Fcolor4', ownTexts),
    slider('题目字号', 'Fsize3', 1, 100, 0.1, ownTexts),
    slider('答案字号', 'Fsize4', 1, 100, 0.1, ownTexts),
    anyColour('朗读进度文字颜色', 'Ufcolor', ownTexts),
    anyColour('朗读进度光标颜色', 'Ucolor', ownTexts),
    ...sizeFields(ownPictures),
    '文字',
    { label: '字体', field: 'Ffamily', as: 'select', sys: sysNodes.fonts, placeholder: '选择字体', when: withFont },
    anyColour('完成颜色', 'Fcolor40', () => lesson.Type !== lessonTypes.fillIn),
    anyColour('文字轮廓颜色', 'Fcolor00'),
    anyColour('背景颜色', 'Txtbgcolor', inBox),
    slider('首行缩进', 'Indent', 0, 100, 1, inBox),
    slider('文字行高', 'Lheight', 0, 3, 0.01, inBox),
    slider('说明首行缩进', 'Indent6', 0, 100, 1, hasNotes),
    slider('说明文字行高', 'Lheight6', 0, 3, 0.01, hasNotes),
    ...border('Txtb', inBox),
    '管理',
    { label: '顺序', field: 'Seq', as: 'digits' },
    { label: 'ID', field: 'ID', as: 'digits', fixed: () => !isAdministrator, when: ({ ID0 }) => isAdministrator || ID0 > 0 },
  ]
}
