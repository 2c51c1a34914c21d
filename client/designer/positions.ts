import type { ElementLayout } from '../../records/boxes'
import type { Box } from '../kit/box'
import { round } from '../play/geometry'
import type { Face } from '../play/styles'

/** The size of a page as it is drawn, in pixels. */
export interface PageSize {
  width: number
  height: number
}

const toPixels = (value: number, { width }: PageSize) => round((value * width) / 100)
/** Converts to percent of the page's width with two decimals, the unit in which elements are stored. */
const toPercent = (pixels: number, { width }: PageSize) => round((pixels / width) * 10000) / 100

/** Returns the box of a face, in pixels of its page. */
export const boxOf = (element: ElementLayout, face: Face, size: PageSize): Box => ({
  left: toPixels(element[`Left${face}`], size),
  top: toPixels(element[`Top${face}`], size),
  width: toPixels(element[`Width${face}`], size),
  height: toPixels(element[`Height${face}`], size),
  angle: element[`Angle${face}`],
})

/** Returns whether a box covers more than half of its page, as backgrounds do. */
export const fillsPage = (box: Box, page: PageSize) => 2 * box.width * box.height > page.width * page.height

/** Returns a start position at which the middle of the box stays on the page. */
const clampToPage = (start: number, size: number, end: number) =>
  start + size / 2 > end ? end - size / 2 : start + size / 2 < 0 ? -size / 2 : start

/** Returns the fields of a face that lies in the given box. A value that did not change is not rounded. */
export function layoutIn(box: Box, element: ElementLayout, face: Face, size: PageSize): Partial<ElementLayout> {
  const previous = boxOf(element, face, size)
  const side = (now: number, before: number, value: number) => (now === before ? value : toPercent(now, size))
  const width = side(box.width, previous.width, element[`Width${face}`])
  const height = side(box.height, previous.height, element[`Height${face}`])
  const left = side(box.left, previous.left, element[`Left${face}`])
  const top = side(box.top, previous.top, element[`Top${face}`])
  return {
    [`Left${face}`]: clampToPage(left, width, 100),
    [`Top${face}`]: clampToPage(top, height, toPercent(size.height, size)),
    [`Width${face}`]: width,
    [`Height${face}`]: height,
    [`Angle${face}`]: box.angle ?? 0,
  }
}
