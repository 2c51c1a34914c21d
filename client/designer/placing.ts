import type { Item } from '../../records/item'
import type { Item0 } from '../../records/item0'
import { pageHeightOf, growToFit } from '../elements/boxes'
import type { Box } from '../kit/box'
import { round } from '../play/geometry'
import type { Face } from '../play/styles'

/** A page in pixels, as it is drawn. */
export interface Sheet {
  width: number
  height: number
}

const toPixels = (value: number, { width }: Sheet) => round((value * width) / 100)
/** Percent of the page's width, to two decimals, as elements keep their places and sizes. */
const toUnits = (pixels: number, { width }: Sheet) => round((pixels / width) * 10000) / 100

/** The box of a face, in pixels of its page. */
export const boxOf = (element: Item0, face: Face, sheet: Sheet): Box => ({
  left: toPixels(element[`Left${face}`], sheet),
  top: toPixels(element[`Top${face}`], sheet),
  width: toPixels(element[`Width${face}`], sheet),
  height: toPixels(element[`Height${face}`], sheet),
  angle: element[`Angle${face}`],
})

/** The middle of a box stays on its page. */
const within = (start: number, size: number, end: number) =>
  start + size / 2 > end ? end - size / 2 : start + size / 2 < 0 ? -size / 2 : start

/** Puts a face where its box is. What did not move keeps its value, however fine it is. */
export function putBox(element: Item0, face: Face, box: Box, sheet: Sheet) {
  const was = boxOf(element, face, sheet)
  const side = (now: number, before: number, value: number) => (now === before ? value : toUnits(now, sheet))
  const width = side(box.width, was.width, element[`Width${face}`])
  const height = side(box.height, was.height, element[`Height${face}`])
  const left = side(box.left, was.left, element[`Left${face}`])
  const top = side(box.top, was.top, element[`Top${face}`])
  Object.assign(element, {
    [`Left${face}`]: within(left, width, 100),
    [`Top${face}`]: within(top, height, toUnits(sheet.height, sheet)),
    [`Width${face}`]: width,
    [`Height${face}`]: height,
    [`Angle${face}`]: box.angle ?? 0,
  })
}

/** Elements that were made at one place come one under the other, closer where their page has no more room. */
export function stack(elements: Item0[], page: Pick<Item, 'Bgheight' | 'Bgfixed'>) {
  const [first] = elements
  if (!first) return
  const longest = elements.reduce((one, { Title }) => (Title.length > one.length ? Title : one), '')
  const room = growToFit(longest, first)
  for (const element of elements) Object.assign(element, room)
  const height = pageHeightOf(page)
  const step = Math.min(first.Height0, height / elements.length)
  const top = Math.max(0, Math.min(first.Top0, height - step * elements.length))
  for (const [i, element] of elements.entries()) element.Top0 = round(100 * (top + i * step)) / 100
}
