import { effectScope, watch } from 'vue'
import { common, type PaneName } from '../core/common'
import { useOverlay } from '../ink/overlay'
import { createTools, leaveEraser, resumePen, usesPointerTool } from '../ink/tools'
import { panePixels } from '../play/geometry'
import { pane } from '../play/pane'
import { reading } from './engine/reading'

/** All panes draw with the same tool, and its settings last from lesson to lesson. */
export const pageTools = createTools()

/** Returns the pixels of a new bitmap for each pixel of the page. Its width follows the window, never the pane. */
export function pageDensity() {
  const { vw2px, vw2px20 } = panePixels(pane.value)
  return vw2px20(100) / (vw2px(100) - pane.value.scrollWidth)
}

function leaveShapes() {
  if (usesPointerTool(pageTools)) resumePen(pageTools)
}

/** Each pane keeps its overlay box from page to page. The scope is detached, since no component owns these watchers. */
export const overlays = effectScope(true).run(() => {
  const create = () => useOverlay(pageTools, () => ({ density: pageDensity(), paneWidth: pane.value.width }))
  const byPane = { mainwindow: create(), mainwindow1: create(), mainwindow2: create() } satisfies Record<PaneName, unknown>
  watch(
    () => reading.lesson?.ID,
    () => Object.values(byPane).forEach((overlay) => overlay.undoAddPic()),
  )
  watch(
    () => common.hand,
    (hand) => {
      if (hand) return
      resumePen(pageTools)
      pageTools.overlayShown = false
    },
  )
  watch([() => pane.value.width, () => pane.value.height], leaveShapes)
  watch(
    () => common.scale,
    () => {
      leaveShapes()
      leaveEraser(pageTools)
    },
  )
  return byPane
})!
