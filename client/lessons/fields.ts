import { lessonTypes } from '../../records/lesson'
import { sysNodes } from '../../records/sys'
import { common } from '../core/common'
import type { Fields } from '../kit/fields'
import type { LessonForm } from './form'
import { choice, columns, contents, exercise, fillIn, orientation, pages, steps, types } from './styleRows'

/** What a lesson dialog has been opened for. */
export interface Purpose {
  /** many lessons take the settings, each keeps its title, order and description */
  many?: boolean
  /** the type can't be chosen */
  lockType?: boolean
}

const writing = types(lessonTypes.writing)
const speaking = ({ Type }: LessonForm) => Type !== lessonTypes.writing
const byAdministrators = () => common.role === 1
const premium = ({ Feeid }: LessonForm) => common.role === 1 && Feeid === 3

/** What a lesson can't do without. */
export const basics = ({ many, lockType }: Purpose): Fields<LessonForm> => [
  { label: '标题', field: 'Title', when: () => !many },
  { label: '适合年龄', field: 'Age', as: 'slider', min: 1, max: 20, stops: true },
  { label: '课程类型', field: 'Type', as: 'radio', sys: sysNodes.lessonTypes, fixed: () => !!lockType },
  ...contents(),
  choice('出题方式', 'Quo', { 随机: 0, 顺序: 1 }, types(1, 3, 4, 5)),
  { label: '说明', field: 'Content', as: 'long', max: 200, when: (lesson) => !many && !writing(lesson) },
  { label: '内容', field: 'Content', as: 'long', max: 200, when: (lesson) => !many && writing(lesson) },
]

/** What has a sound value until somebody wants another. */
export const details = ({ many }: Purpose): Fields<LessonForm> => [
  '页面',
  { label: '字体', field: 'Ffamily', as: 'select', sys: sysNodes.fonts, placeholder: '选择字体' },
  orientation(0),
  choice('隐藏导航', 'Hidenav', { 不隐藏: 0, 隐藏: 1 }, pages),
  { label: '页面尺寸', field: 'Pagesizew', when: pages },
  columns('排列方式', 'Col1', fillIn),
  columns('预习总结环节排列', 'Col1', exercise),
  columns('复习测试环节排列', 'Col2', steps),
  columns('排序环节排列', 'Col2', types(lessonTypes.sorting)),
  columns('关系环节排列', 'Col2', types(lessonTypes.relations)),
  columns('选择排序关系题排列', 'Col2', pages),
  '声音',
  { label: '语言', field: 'Devpid', as: 'select', sys: sysNodes.speechLanguages, placeholder: '选择语言', when: speaking },
  { label: '默认声音', field: 'Defaudio', when: speaking },
  { label: '答对音效', field: 'Auidc', when: speaking },
  { label: '答错音效', field: 'Auidf', when: speaking },
  { label: '翻页音效', field: 'Auidp', when: speaking },
  '管理',
  { label: '顺序', field: 'Seq', as: 'digits', min: common.role === 1 ? -Infinity : 0, when: () => !many },
  choice('下载复制', 'Protect', { 允许: 0, 不允许: 1 }),
  { label: '费用', field: 'Feeid', as: 'select', sys: sysNodes.feeKinds, placeholder: '选择费用', when: byAdministrators },
  { label: '价格（元）', field: 'Price', as: 'number', min: 0, step: 0.01, when: premium },
  { label: '权利人', field: 'Ownername', when: premium },
  {
    label: 'ID',
    field: 'ID',
    as: 'digits',
    fixed: () => common.role !== 1,
    when: ({ ID }) => !many && (common.role === 1 || !!ID),
  },
]

/** What is still missing before the lesson can be saved. */
export function missing({ Title, Defaudio, Content, Type }: LessonForm): string | undefined {
  if (!Title) return '请填写标题！'
  if (!Defaudio) return '请填写默认声音名称！'
  if (Type === lessonTypes.writing && !Content) return '请填写内容！'
  return undefined
}
