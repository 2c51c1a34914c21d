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

/** The size of a pane; all panes are equally large. A film has the whole window. */
export const pane = computed((): Pane => {
  const whole = wholePane.value
  return { ...whole, ...paneSize(common.filmlist ? 0 : common.split, whole.width, whole.height) }
})
