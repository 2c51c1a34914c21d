import { reactive } from 'vue'
import { common } from './common'
import { activePane } from './rootWindow'

/** The tabs of the play settings: 基础, 写画, 朗读, 绘图尺, 显示, 分屏, 字体 and 播放. */
export type PlaySettingTab = 'first' | 'second' | 'third' | 'forth' | 'fifth' | 'sixth' | 'seventh' | 'eighth'

/** What the window and its screens know of the play settings. The dialog is loaded when it is first opened. */
export const playSetting = reactive({
  /** Each opening fills the dialog anew, also while it is open. */
  openings: 0,
  visible: false,
  /** the name of the tab last chosen */
  activeName: 'first' as PlaySettingTab,
})

/** Opens the play settings for the lesson in the active pane, by default on the tab last chosen. */
export function showPlaysetting(activeName = playSetting.activeName) {
  if (activePane()?.pvData) Object.assign(playSetting, { openings: playSetting.openings + 1, visible: true, activeName })
}

/** The window can be split for a lesson in the reading player, unless it hides its navigation or plays in a film. */
export function canSplit() {
  const screen = activePane()
  return Boolean(screen?.reader && screen.pvData && !screen.pvData.Hidenav && !common.filmlist)
}
