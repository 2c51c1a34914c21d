import { common, type PaneName } from '../core/common'
import { setActivePane } from '../core/rootWindow'

const isPane = (name: string): name is PaneName => name.startsWith('mainwindow')

/** Returns whether a surface lies in a pane of the reader that is not the active one. */
export const isInactivePane = (name: string) => isPane(name) && name !== common.activewindow

/**
 * Returns the listeners for the box around a drawing surface, for `v-bind`. A press on an inactive pane activates it, and also
 * draws: two children may write side by side. A writing finger is hidden from the pane's swipes; two fingers are not.
 */
export function paneGuard(name: string) {
  if (!isPane(name)) return {}
  return {
    onPointerdownCapture() {
      if (isInactivePane(name)) void setActivePane(name)
    },
    onTouchstart(event: TouchEvent) {
      if (event.touches.length > 1) return
      if (event.cancelable) event.preventDefault()
      event.stopPropagation()
    },
  }
}
