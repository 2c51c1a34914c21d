import { computed, reactive } from 'vue'
import { common } from '../core/common'
import { rootWindow } from '../core/rootWindow'
import { areaSize, type Pane, paneSize } from './geometry'

const measure = () => ({ width: document.documentElement.clientWidth, height: document.documentElement.clientHeight })
const screen = reactive(measure())
addEventListener('resize', () => Object.assign(screen, measure()))

/** The size of the area below the toolbar, for screens that are never split. */
export const wholePane = computed((): Pane => {
  const area = areaSize(screen.width, screen.height, common.toolHeight, common.client === 1 ? rootWindow.Orient : undefined)
  return { ...area, width0: area.width, scrollWidth: common.scrollWidth }
})

/** The size of a pane; all panes are equally large. Films and all screens but the reader have the whole window. */
export const pane = computed((): Pane => {
  const whole = wholePane.value
  return { ...whole, ...paneSize(rootWindow.panes.mainwindow1 ? common.split : 0, whole.width, whole.height) }
})
