import { inTimeSlices } from '../core/timeSlices'
import type { Box } from '../kit/box'
import { createContext, type Drawable, type Size } from './pictures'

/** How many pixels are copied at a time. The first touch of new memory is slow, so a photograph would freeze the page. */
const bandPixels = 500_000

/** Returns the whole pixels of a picture that an area touches, at least one. */
export function within({ left, top, width, height }: Box, size: Size): Box {
  const [x, y] = [Math.max(0, Math.floor(left)), Math.max(0, Math.floor(top))].map((start, i) =>
    Math.min(start, (i ? size.height : size.width) - 1),
  ) as [number, number]
  const [right, bottom] = [Math.min(size.width, Math.ceil(left + width)), Math.min(size.height, Math.ceil(top + height))]
  return { left: x, top: y, width: Math.max(1, right - x), height: Math.max(1, bottom - y) }
}

/** Cuts an area into bands of rows, for a loop that yields between them. */
export function bandsOf({ left, top, width, height }: Box): Box[] {
  const rows = Math.max(1, Math.floor(bandPixels / width))
  return Array.from({ length: Math.ceil(height / rows) }, (_, i) => ({
    left,
    top: top + i * rows,
    width,
    height: Math.min(rows, height - i * rows),
  }))
}

/** Returns a canvas with a copy of a picture in its upper left corner. */
export async function copyPicture(picture: Drawable, size: Size = picture) {
  const context = createContext(size)
  const { width, height } = picture
  for await (const band of inTimeSlices(bandsOf({ left: 0, top: 0, width, height }))) {
    const place = [band.left, band.top, band.width, band.height] as const
    context.drawImage(picture, ...place, ...place)
    // A canvas defers its painting until it is read, and would then do it all in one long task.
    context.getImageData(0, band.top, 1, 1)
  }
  return context
}
