import { effectScope, watch } from 'vue'
import { common, type PaneName } from '../core/common'
import { playSetting } from '../core/playSetting'
import { initialBox, useOverlay } from '../ink/overlay'
import { changedrawwhat, createTools, enterPanel, isErasing, resumePen, rulerModes, usesPointerTool } from '../ink/tools'
import { pageSize, panePixels } from '../play/geometry'
import { pane } from '../play/pane'
import { drawings } from './engine/drawings'
import { reading } from './engine/reading'

/** All panes draw with the same tool, and the pen's settings last from lesson to lesson. */
export const pageTools = createTools()

/**
 * Returns the pixels of a new bitmap for each pixel of a page that is drawn `pageWidth` pixels wide, by default as wide as its
 * pane. The bitmap's width follows the window, never the pane or the zoom.
 */
export const pageDensity = (pageWidth = pageSize(pane.value).width) => panePixels(pane.value).vw2px20(100) / pageWidth

const takePen = () => changedrawwhat(pageTools, 'shouxie')

/** Each pane keeps its overlay box from page to page. The scope is detached, since no component owns these watchers. */
export const overlays = effectScope(true).run(() => {
  const create = () => useOverlay(pageTools, () => ({ density: pageDensity(), paneWidth: pane.value.width }))
  const byPane = { mainwindow: create(), mainwindow1: create(), mainwindow2: create() } satisfies Record<PaneName, unknown>
  watch(
    () => reading.lesson?.ID,
    (id) => {
      for (const overlay of Object.values(byPane)) void overlay.undoAddPic()
      // The ruler lasts through a film, until the player is left.
      if (id) return
      for (const overlay of Object.values(byPane)) overlay.box = initialBox()
      const { ruler, direction, lineheightt } = createTools()
      Object.assign(pageTools, { ruler, direction, lineheightt })
    },
  )
  watch(
    () => common.hand,
    (hand) => {
      if (hand) return
      for (const drawing of Object.values(drawings)) void drawing?.pasteStamp()
      takePen()
      pageTools.overlayShown = false
    },
  )
  // The overlay box outlasts the closing of the play settings, but not a tab that has nothing to do with it.
  watch(
    () => playSetting.visible && !['second', 'forth'].includes(playSetting.activeName),
    (showsOtherTab) => showsOtherTab && enterPanel(pageTools),
  )
  watch(
    [() => pane.value.width, () => pane.value.height],
    () => (isErasing(pageTools) || usesPointerTool(pageTools)) && resumePen(pageTools),
  )
  watch(() => common.scale, takePen)
  // On a page, unlike on the whiteboard, hiding the ruler takes up the pen too.
  watch(
    () => pageTools.ruler === rulerModes.hidden,
    (isHidden) => isHidden && takePen(),
  )
  return byPane
})!
