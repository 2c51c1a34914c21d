import { clamp } from '../../records/clamp'
import type { Size } from '../ink/pictures'
import type { Box } from '../kit/box'

/** The zoom factor, and how far the content is moved, as fractions of the page. */
export interface Zoom {
  scale: number
  positionLeft: number
  positionTop: number
}

const [minScale, maxScale] = [0.2, 2]
/** This many pixels of the frame always stay over the page. */
const minOverlap = 10

/** Returns the frame that stands for the page's content, in pixels of the page. */
export const frameOf = ({ scale, positionLeft, positionTop }: Zoom, { width, height }: Size): Box => ({
  left: width * positionLeft,
  top: height * positionTop,
  width: width * scale,
  height: height * scale,
})

/** Returns the zoom for a frame that was dragged or resized. The side that changed more gives the factor. */
export function zoomOf(frame: Box, before: Size, page: Size): Zoom {
  const side = Math.abs(frame.height - before.height) > Math.abs(frame.width - before.width) ? 'height' : 'width'
  const scale = clamp(Math.round((100 * frame[side]) / page[side]) / 100, minScale, maxScale)
  const fraction = (edge: number, extent: number) => clamp(edge, minOverlap - extent * scale, extent - minOverlap) / extent
  return { scale, positionLeft: fraction(frame.left, page.width), positionTop: fraction(frame.top, page.height) }
}
