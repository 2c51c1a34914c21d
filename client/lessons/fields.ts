import { feeKinds, isExercise, lessonTypes } from '../../records/lesson'
import { sysNodes } from '../../records/sys'
import { isAdministrator } from '../core/common'
import { type Fields, shownFields } from '../kit/fields'
import type { Invalid } from '../kit/invalid'
import type { LessonForm } from './form'
import { choice, columns, contents, gridExercise, fillIn, orientation, pageLesson, stepLesson, types } from './styleRows'
import { hasPictures, hasTexts, lessonPictures, lessonTexts } from './styles'

/** How the lesson dialog was opened. */
export interface FormMode {
  /** Several lessons get the settings; each keeps its own title, order and description. */
  many?: boolean
  /** The lesson type can't be changed. */
  lockType?: boolean
}

const writing = types(lessonTypes.writing)
const hasSound = ({ Type }: LessonForm) => Type !== lessonTypes.writing
const premium = ({ Feeid }: LessonForm) => isAdministrator() && Feeid === feeKinds.premium

/** Returns the fields that are always in view. */
export const basicFields = ({ many, lockType }: FormMode): Fields<LessonForm> => [
  { label: '标题', field: 'Title', when: () => !many },
  { label: '适合年龄', field: 'Age', as: 'slider', pair: true, min: 1, max: 20, stops: true },
  { label: '课程类型', field: 'Type', as: 'radio', sys: sysNodes.lessonTypes, fixed: () => !!lockType },
  ...contents(),
  choice('出题方式', 'Quo', { 随机: 0, 顺序: 1 }, ({ Type }) => isExercise(Type)),
  { label: '说明', field: 'Content', as: 'long', max: 200, when: (lesson) => !many && !writing(lesson) },
  { label: '内容', field: 'Content', as: 'long', max: 200, when: (lesson) => !many && writing(lesson) },
]

/** Returns the fields that have good defaults and are folded away. */
export const detailFields = ({ many }: FormMode): Fields<LessonForm> => [
  '页面',
  { label: '字体', field: 'Ffamily', as: 'select', sys: sysNodes.fonts, placeholder: '选择字体' },
  orientation({ optional: true }),
  choice('隐藏导航', 'Hidenav', { 不隐藏: 0, 隐藏: 1 }, pageLesson),
  { label: '页面尺寸', field: 'Pagesizew', when: pageLesson },
  columns('排列方式', 'Col1', fillIn),
  columns('预习总结环节排列', 'Col1', gridExercise),
  columns('复习测试环节排列', 'Col2', stepLesson),
  columns('排序环节排列', 'Col2', types(lessonTypes.sorting)),
  columns('关系环节排列', 'Col2', types(lessonTypes.relations)),
  columns('选择排序关系题排列', 'Col2', pageLesson),
  '声音',
  { label: '语言', field: 'Devpid', as: 'select', sys: sysNodes.speechLanguages, placeholder: '选择语言', when: hasSound },
  { label: '默认声音', field: 'Defaudio', when: hasSound },
  { label: '答对音效', field: 'Auidc', when: hasSound },
  { label: '答错音效', field: 'Auidf', when: hasSound },
  { label: '翻页音效', field: 'Auidp', when: hasSound },
  '管理',
  { label: '顺序', field: 'Seq', as: 'digits', min: isAdministrator() ? -Infinity : 0, when: () => !many },
  choice('下载复制', 'Protect', { 允许: 0, 不允许: 1 }),
  { label: '费用', field: 'Feeid', as: 'select', sys: sysNodes.feeKinds, placeholder: '选择费用', when: isAdministrator },
  { label: '价格（元）', field: 'Price', as: 'number', min: 0, step: 0.01, when: premium },
  { label: '权利人', field: 'Ownername', when: premium },
  {
    label: 'ID',
    field: 'ID',
    as: 'digits',
    fixed: () => !isAdministrator(),
    when: ({ ID }) => !many && (isAdministrator() || !!ID),
  },
]

/** Returns the fields that the dialog shows of all these lessons, on whatever tab. */
export const fieldsShownOf = (mode: FormMode, ...lessons: readonly LessonForm[]) => [
  ...shownFields([...basicFields(mode), ...detailFields(mode)], ...lessons),
  ...(lessons.every(hasTexts) ? shownFields(lessonTexts, ...lessons) : []),
  ...(lessons.every(hasPictures) ? shownFields(lessonPictures, ...lessons) : []),
]

/** Returns the error message for the first required field that is empty. */
export function validateLesson({ Title, Defaudio, Content, Type }: LessonForm): Invalid<LessonForm> | undefined {
  if (!Title) return ['Title', '请填写标题！']
  if (!Defaudio) return ['Defaudio', '请填写默认声音名称！']
  if (Type === lessonTypes.writing && !Content) return ['Content', '请填写内容！']
  return undefined
}
