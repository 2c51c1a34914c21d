import { orientations } from '../../../records/lesson'
import { sysNodes } from '../../../records/sys'
import { administrators, authors, type RoleKind } from '../../../records/user'
import { getAudiotoken, getOcrtoken, getVilgtoken } from '../../core/api/sys'
import { common } from '../../core/common'
import { fieldBuilders } from '../../kit/fieldBuilders'
import type { Field } from '../../kit/fields'
import type { Tab } from '../../kit/FormTabs.vue'

export type Settings = typeof common

/** What a tab's component exposes: the buttons that it adds to the dialog's footer. */
export interface TabPane {
  actions?: { label: string; run(): unknown; primary?: boolean }[]
}

const { slider, colour, choice } = fieldBuilders<Settings>()
const hasScale = ({ measuret }: Settings) => measuret !== 0

/** The marks of the ruler that have a colour of their own: every one, every fifth, and so on. */
export const tickSteps = [1, 5, 10, 50, 100] as const

const rulerFields: Field<Settings>[] = [
  slider('线粗细', 'linewidtht', 1, 10, 1),
  choice('线类型', 'linetypet', { 实线: 0, 虚线: 1, 点线: 2 }),
  colour('线颜色', 'linecolort'),
  choice('刻度显示', 'measuret', { 无刻度: 0, 仅角度刻度: 1, 仅直尺刻度: 2, 角度和直尺刻度: 3 }),
  // The dialog puts the colours of all `tickSteps` into this row.
  colour('刻度颜色', 'linecolort1', hasScale),
  choice('刻度起点', 'measured', { 中间: 0, 左上: 1, 右下: 2 }, hasScale),
  slider('页面宽度（毫米）', 'pagesizew', 10, 600, 1),
  { ...slider('页面高度（毫米）', 'pagesizeh', 10, 600, 1), hint: '页面尺寸影响绘图尺刻度和转pdf文件页面尺寸' },
]

const displayFields: Field<Settings>[] = [
  slider('吸附距离', 'snapDistance', 0, 30, 1),
  slider('手柄大小', 'stickSize', 1, 30, 1),
  slider('旋转手柄大小', 'rotateSize', 0, 2, 0.1),
  choice('屏幕方向', 'orient1', { 不指定: orientations.any, 横屏: orientations.landscape, 竖屏: orientations.portrait }),
  choice('格栅定位', 'snapToGrid', { 不定位: false, 定位: true }),
  slider('横向格栅步长', 'gridX', 1, 100, 1),
  slider('纵向格栅步长', 'gridY', 1, 100, 1),
  slider('场景蒙版透明度', 'ctMarsk', 0, 1, 0.1),
]

/** The outside services, one tab each. `failure` is shown when a token can't be fetched. */
export const services = [
  {
    name: 'second',
    label: '语音识别密钥',
    node: sysNodes.speechKeys,
    getToken: getAudiotoken,
    failure: '获取语音合成token失败！',
  },
  { name: 'third', label: '文字识别密钥', node: sysNodes.readingKeys, getToken: getOcrtoken, failure: '获取文字识别token失败！' },
  { name: 'forth', label: '智能绘画密钥', node: sysNodes.drawingKeys, getToken: getVilgtoken, failure: '获取AI绘画token失败！' },
] as const

const shownTo = (roles: readonly RoleKind[]) => () => roles.includes(common.role)

type OwnTab = 'tenth' | 'ninth' | 'first' | 'fifth' | 'sixth' | 'seventh' | 'eighth'
export type SettingsTab = OwnTab | (typeof services)[number]['name']

export const tabs: Tab<Settings, SettingsTab>[] = [
  { name: 'tenth', label: '绘图尺', fields: rulerFields },
  { name: 'ninth', label: '显示', fields: displayFields },
  { name: 'first', label: '语音合成参数', when: shownTo(authors) },
  ...services.map(({ name, label }) => ({ name, label, when: shownTo(administrators) })),
  { name: 'fifth', label: '背景图片' },
  { name: 'sixth', label: '图片库' },
  { name: 'seventh', label: '背景音乐' },
  { name: 'eighth', label: '音乐库' },
]
