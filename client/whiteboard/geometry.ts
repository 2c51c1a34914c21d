import { clamp } from '../../records/clamp'
import type { Size } from '../ink/pictures'
import type { Box } from '../kit/box'

export const defaultSize: Size = { width: 400, height: 250 }

export const atOrigin = ({ width, height }: Size): Box => ({ left: 0, top: 0, width, height })
export const sameSize = (a: Size, b: Size) => a.width === b.width && a.height === b.height
export const covers = (board: Box, picture: Size) => !board.left && !board.top && sameSize(board, picture)

/** Returns a box multiplied by a factor for each axis, in whole pixels. */
export const scaleBox = ({ left, top, width, height }: Box, x: number, y = x): Box => ({
  left: Math.round(left * x),
  top: Math.round(top * y),
  ...scaleSize({ width, height }, x, y),
})
export const scaleSize = ({ width, height }: Size, x: number, y = x): Size => ({
  width: Math.max(1, Math.round(width * x)),
  height: Math.max(1, Math.round(height * y)),
})

/** Returns the size that holds both picture and board. */
export const extentOf = (picture: Size, board: Box): Size => ({
  width: Math.max(picture.width, board.left + board.width),
  height: Math.max(picture.height, board.top + board.height),
})

/** Returns the size at which a picture is first shown: its own, or the one that fits the room. */
export const firstSize = (natural: Size, room: Size): Size =>
  scaleSize(natural, Math.min(1, room.width / natural.width, room.height / natural.height))

/** Pixels that the dialog needs beside a writing area, whose tools are folded into a column, or in an upright window into a row. */
const writingFrame = (isUpright: boolean) => (isUpright ? { width: 66, height: 300 } : { width: 176, height: 286 })

/** Returns the zoom at which a writing area fills the dialog. */
export function fitToWrite({ width, height }: Size, window: Size, isUpright: boolean) {
  const frame = writingFrame(isUpright)
  const fitted = Math.min((window.width - frame.width) / width, (window.height - frame.height) / height)
  return clamp(Math.floor(100 * fitted) / 100, 0.1, 3)
}

/**
 * Returns the pixels of a picture that is shown at `shown`, and of the canvas that extends it to `extent`. The picture takes
 * the shape in which it is shown and keeps its number of pixels, with at least `minDensity` for each pixel on screen.
 */
export function composition(natural: Size | undefined, shown: Size, extent: Size, minDensity = 1) {
  let picture = scaleSize(shown, minDensity)
  const density = natural ? Math.sqrt((natural.width * natural.height) / (shown.width * shown.height)) : 0
  if (natural && density >= minDensity) {
    // A display size is rounded to whole pixels, which is no reason to resample the picture.
    const isUndistorted =
      Math.abs(natural.width - shown.width * density) < density && Math.abs(natural.height - shown.height * density) < density
    picture = isUndistorted ? scaleSize(natural, 1) : scaleSize(shown, density)
  }
  const canvas = {
    width: Math.round((extent.width * picture.width) / shown.width),
    height: Math.round((extent.height * picture.height) / shown.height),
  }
  return { picture, canvas }
}
