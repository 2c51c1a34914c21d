import { shallowReactive } from 'vue'
import type { PaneName } from '../../core/common'
import type { Bitmap } from '../../ink/Bitmap'
import type { Drawing } from '../../ink/drawing'
import { reading } from './reading'

// This module imports only types of the ink code, which loads when it is first needed.

/** The commands for the drawing on each pane's page. */
export const drawings = shallowReactive<Partial<Record<PaneName, Drawing>>>({})

const bitmaps = new WeakMap<object, Map<number, Bitmap>>()

/**
 * Returns the bitmaps of the pages by their IDs. They belong to one `handpic`, so a change that is still under way
 * never reaches another lesson or a record that was chosen meanwhile.
 */
export function pageBitmaps() {
  if (!bitmaps.has(reading.handpic)) bitmaps.set(reading.handpic, new Map())
  return bitmaps.get(reading.handpic)!
}

/** Returns whether strokes are still on their way into `handpic`. */
export const haveUnmerged = () =>
  Object.values(drawings).some((drawing) => drawing?.isBusy()) ||
  [...pageBitmaps().values()].some(({ isBusy, unmerged }) => isBusy || unmerged.length > 0)

/** Resolves when `handpic` holds all that was drawn, in any pane and on any page. Await it before saving or moving pages. */
export async function savehand() {
  await Promise.all([
    ...Object.values(drawings).map((drawing) => drawing?.settled()),
    ...[...pageBitmaps().values()].map((bitmap) => bitmap.settled()),
  ])
}

export const haveStamps = () => Object.values(drawings).some((drawing) => drawing?.hasStamp())

/** Puts the eraser away, and pastes what stands on the pages. */
export function finishDrawing() {
  for (const drawing of Object.values(drawings)) {
    drawing?.leaveEraser()
    void drawing?.pasteStamp()
  }
}
