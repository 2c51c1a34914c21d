import { isPlacedPage, isReadingPage } from '../../records/item'
import { isPageLesson, lessonTypes } from '../../records/lesson'
import { sysNodes } from '../../records/sys'
import type { templateFields } from '../../records/template'
import type { common } from '../core/common'
import { rootWindow } from '../core/rootWindow'
import { splitLayout, splitLayouts } from '../core/split'
import { fieldBuilders } from '../kit/fieldBuilders'
import type { Field } from '../kit/fields'
import { onDesigner, onDictionary, onExercise, onPlayer, onReader, onScreen, onViewer } from './screens'

/** What the rows edit: the shared settings, the voice, the page's pan in percent, and what templates of reading hold. */
export type PlayForm = typeof common &
  Record<'Lessonaudioid' | 'positionLeft' | 'positionTop', number> &
  Record<(typeof templateFields.reading)[number], string>
/** The waits that the settings can replace: those of the answer popup, the page and the element. */
export type Staytime = 'staytiemL' | 'staytiemI' | 'staytiemI0'

/** When a changed setting takes effect. */
export type Effect =
  /** with 暂存 or 确定 */
  | 'confirmed'
  /** at once, and 取消 takes it back */
  | 'previewed'
  /** at once for good */
  | 'final'
  /** at once for good, together with all colours and lines of the reading effect */
  | 'reading'
  /** with 确定 of the tab 分屏 */
  | 'split'

type Row = Field<PlayForm>
export type SettingRow = Row & { effect: Effect }
const taking =
  (effect: Effect) =>
  (...rows: Row[]): SettingRow[] =>
    rows.map((row) => ({ ...row, effect }))
const confirmed = taking('confirmed')
const previewed = taking('previewed')
const final = taking('final')
const reading = taking('reading')

const { slider, anyColour, choice, both } = fieldBuilders<PlayForm>()
/** A slider that acts on the screen when it is released. */
const lazySlider: typeof slider = (...row) => ({ ...slider(...row), lazy: true })
const toggle = (label: string, field: Row['field'], when: Row['when']): Row => ({ label, field, as: 'switch', when })

const setOrDefault = { '设 置': 1, '缺 省': 0 }
/** Returns the rows of a stay time: its slider, and whether it replaces the lesson's own. */
const staytime = (label: string, field: Staytime, max: number, step: number, when?: Row['when']) => [
  slider(label, field, 0, max, step, when),
  choice('', `show${field}`, setOrDefault, when),
]

const showsNumbers = () => onPlayer() || onViewer()
const scrollBar = (when: Row['when']) => choice('滚动条', 'scrollWidth', { 占位: 21, 不占位: 0 }, when)

/** The lists of learning steps in the system table, by lesson type. */
const stepNodes = {
  [lessonTypes.steps]: sysNodes.exerciseSteps,
  [lessonTypes.fillIn]: sysNodes.fillInSteps,
  [lessonTypes.sorting]: sysNodes.sortingSteps,
  [lessonTypes.relations]: sysNodes.relationSteps,
}
const stepRows = Object.entries(stepNodes).map(([type, sys]): Row => ({
  label: '环节',
  field: 'Lessonstep',
  as: 'select',
  sys,
  placeholder: '选择环节',
  when: () => onDesigner() && rootWindow.Lessontype === Number(type),
}))

/** Returns a test of whether the designer shows a page whose type passes `test`. */
const designsPage = (test: (type: number) => boolean) => () =>
  onDesigner() && isPageLesson(rootWindow.Lessontype) && test(rootWindow.Itemtype)

/** These stand beside another control, or in a tab of their own. */
export const otherRows = [
  ...previewed({ label: '答案序号颜色', field: 'colorSN' }, { label: '字体', field: 'chosenFont' }),
  ...confirmed({ label: '导航条', field: 'hiddenNavigation' }),
]

export const basicRows = [
  ...final(
    lazySlider('缩放比例', 'scale', 0.2, 2, 0.01, () => onDictionary() || onExercise() || onViewer()),
    lazySlider('移动格子', 'top0', 0, 100, 1, onDictionary),
  ),
  ...confirmed(
    slider('朗读音量', 'volume', 0, 100, 1, onPlayer),
    slider('朗读速度', 'voicespeed', 0.3, 4, 0.1, onPlayer),
    slider('音效音量', 'volumee', 0, 100, 1, onPlayer),
  ),
  ...previewed(
    slider('答案序号字号', 'sizeSN', 0, 15, 1, showsNumbers),
    choice('', 'showSN', { '显 示': 1, '隐 藏': 0 }, showsNumbers),
  ),
  ...confirmed(
    ...staytime('效果停留时间', 'staytiemL', 30, 1, onScreen('showlessonreme', 'showlessonsort', 'showlessonrela')),
    ...staytime('翻页间隔时间', 'staytiemI', 600, 5, onReader),
  ),
  ...final(...stepRows),
  ...confirmed(
    scrollBar(onDesigner),
    slider('序号字号', 'seqSize', 0, 10, 0.01, onDesigner),
    anyColour('序号颜色', 'seqColor', onDesigner),
  ),
  ...final(
    toggle('显示题目', 'showdiv0', designsPage(isPlacedPage)),
    toggle('显示效果', 'showdiv1', designsPage(isReadingPage)),
    toggle(
      '显示题目',
      'showdiv4',
      designsPage((type) => !isPlacedPage(type)),
    ),
    // While it is off, the switch stays on every page, since the page cannot be turned without it.
    toggle('显示导航', 'toolbarb', (form) => designsPage(isPlacedPage)() || (onDesigner() && !form.toolbarb)),
  ),
  ...confirmed({ label: '全屏隐藏', field: 'hiddenToobar', when: onReader }, scrollBar(onReader)),
]

export const readingRows = confirmed(
  slider('课程复读次数', 'repeatL', 0, 10, 1),
  slider('页面复读次数', 'repeatP', 0, 10, 1),
  slider('题目复读次数', 'repeatI', 0, 10, 1),
  slider('题目跟读次数', 'repeatIf', 0, 10, 1),
  ...staytime('题目间隔时间', 'staytiemI0', 300, 1),
  choice('查看答案', 'showAnswer', { '查 看': 1, 不查看: 0 }),
  choice('指读方式', 'pointScope', { 句子: 1, 单字: 0 }),
)

const isSet = (form: PlayForm) => form.showSet === 1
const isSetOnReader = both(isSet, onReader)
const underlineType = (label: string, field: Row['field']): Row => ({
  label,
  field,
  as: 'select',
  sys: sysNodes.lineStyles,
  placeholder: '选择下划线类型',
  when: isSetOnReader,
})

export const effectRows = reading(
  choice('指读光标', 'PointerStyle', { '单 线': 1, '双 线': 2 }),
  choice('朗读效果', 'showSet', setOrDefault),
)

export const colourRows = [
  ...reading(
    anyColour('朗读进度文字颜色', 'Ufcolor', isSet),
    anyColour('朗读进度光标颜色', 'Ucolor', isSet),
    anyColour('朗读单元文字颜色', 'Frcolor0', isSetOnReader),
    anyColour('朗读单元背景颜色', 'Frbgcolor0', isSetOnReader),
    underlineType('朗读单元下划线类型', 'Frustyle0'),
    anyColour('朗读单元下划线颜色', 'Frucolor0', isSetOnReader),
    anyColour('效果进度文字颜色', 'Ufcolor1', isSetOnReader),
    anyColour('效果进度光标颜色', 'Ucolor1', isSetOnReader),
    anyColour('效果单元文字颜色', 'Frcolor1', isSetOnReader),
    anyColour('效果单元背景颜色', 'Frbgcolor1', isSetOnReader),
    underlineType('效果单元下划线类型', 'Frustyle1'),
    anyColour('效果单元下划线颜色', 'Frucolor1', isSetOnReader),
  ),
  ...final(
    anyColour('文字颜色', 'Fontcolor', both(isSet, onExercise)),
    anyColour('轮廓颜色', 'Fontcolor0', both(isSet, onExercise)),
  ),
]

/** Returns the rows of the reader's page. A zoomed page can be moved further to the left and upwards. */
export const pageRows = (scale: number) => [
  ...reading(lazySlider('下划线距离', 'ulOffset', 0, 30, 1)),
  ...final(
    lazySlider('页面高度', 'heightscale', 20, 300, 1),
    lazySlider('缩放比例', 'scale', 0.2, 2, 0.1),
    lazySlider('页面横移', 'positionLeft', Math.round(-100 * scale), 100, 1),
    lazySlider('页面纵移', 'positionTop', Math.round(-100 * scale), 100, 1),
  ),
]

const hasPanes = (count: number) => (form: PlayForm) => splitLayout(form.split).panes === count

export const splitRows = taking('split')(
  choice('分屏', 'split', Object.fromEntries(splitLayouts.map(({ title }, split) => [title, split]))),
  choice('联动', 'splitlink', { 独立: 0, 连续: 123, 同步: 1230 }, hasPanes(2)),
  choice(
    '联动',
    'splitlink',
    {
      独立: 0,
      三屏连续: 123,
      三屏同步: 1230,
      '一、二 屏连续': 12,
      '二、三 屏连续': 23,
      '一、三 屏连续': 13,
      '一、二 屏同步': 120,
      '二、三 屏同步': 230,
      '一、三 屏同步': 130,
    },
    hasPanes(3),
  ),
)

const allRows = [...basicRows, ...readingRows, ...effectRows, ...colourRows, ...pageRows(1), ...splitRows, ...otherRows]
export const fieldsThat = (effect: Effect) => allRows.filter((row) => row.effect === effect).map(({ field }) => field)
