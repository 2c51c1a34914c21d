/*
 * Describes the tabs of the play settings dialog as data: when a tab applies, what it shows and
 * which buttons stand below it. The conditions are functions, so they can be asked again as the
 * active pane changes. The buttons hand over to the form's functions, which apply or drop the
 * draft.
 */
import { type Component } from 'vue'
import { common } from '../core/common'
import { toggleFullscreen } from '../core/device/fullscreen'
import { loadedComponent } from '../core/loadCode'
import { canSplit, type PlaySettingTab } from '../core/playSetting'
import type { Tab } from '../kit/FormTabs.vue'
import BasicTab from './BasicTab.vue'
import DisplayTab from './DisplayTab.vue'
import FontTab from './FontTab.vue'
import { cancelSet, okSet, okSetSplit } from './form'
import ReadingTab from './ReadingTab.vue'
import type { PlayForm } from './rows'
import { onPlayer, onReader } from './screens'
import SplitTab from './SplitTab.vue'
import TransportTab from './TransportTab.vue'

interface Button {
  label: string
  run(): unknown
  primary?: boolean
  when?(): boolean
}

export interface SettingsTab extends Tab<PlayForm, PlaySettingTab> {
  /** It is mounted only while its tab is on show. */
  content: Component
  /** the footer, from left to right */
  buttons?: readonly Button[]
}

/**
 * Both outer buttons apply the draft; the argument says whether the dialog stays open. The middle
 * one puts previewed settings back to the last applied state.
 */
const applyButtons: Button[] = [
  { label: '暂存', run: () => okSet(true) },
  { label: '取消', run: cancelSet },
  { label: '确定', run: () => okSet(false), primary: true },
]
/**
 * The condition is a function, so the browser is asked on use and not while this module loads.
 */
const fullscreen: Button = { label: '全屏切换', run: toggleFullscreen, when: () => document.fullscreenEnabled }
/**
 * Closing runs `cancelSet`, so previewed changes that were not applied are undone here too.
 */
const close: Button = { label: '关闭', run: cancelSet }

/**
 * Two tabs share this content and the condition below.
 */
const InkTab = loadedComponent(() => import('./InkTab.vue'))
const inHandMode = () => common.hand === 1 && onReader()

/** The tabs of the play settings, from left to right. */
export const tabs: SettingsTab[] = [
  { name: 'first', label: '基础', content: BasicTab, buttons: applyButtons },
  { name: 'second', label: '写画', when: inHandMode, content: InkTab },
  { name: 'forth', label: '绘图尺', when: inHandMode, content: InkTab },
  { name: 'third', label: '朗读', when: onReader, content: ReadingTab, buttons: applyButtons },
  { name: 'fifth', label: '显示', when: onPlayer, content: DisplayTab, buttons: [fullscreen, close] },
  {
    name: 'sixth',
    label: '分屏',
    when: canSplit,
    content: SplitTab,
    buttons: [fullscreen, close, { label: '确定', run: okSetSplit, primary: true }],
  },
  { name: 'eighth', label: '播放', when: onReader, content: TransportTab },
  { name: 'seventh', label: '字体', content: FontTab, buttons: applyButtons },
]
