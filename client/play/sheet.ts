import type { Item } from '../../records/item'
import { isFixedPage, isPlacedPage } from '../../records/item'
import type { PaneShape } from '../../records/result'
import type { Size } from '../ink/pictures'
import { type Pane, pageSize } from './geometry'

/**
 * A page as it is laid out, with its background, its elements and what was written on it in one set of coordinates. The window,
 * the zoom, print and export show the sheet as a whole, larger or smaller.
 */
export interface Sheet {
  /** the pane in which the page is laid out */
  pane: Pane
  /** the page's size in it */
  width: number
  height: number
  /** how much larger the page is in the window, without the user's zoom */
  fit: number
}

/** In a low window, such as a phone on its side, the navigation is smaller, and has a strip of its own below every page. */
export const isLow = ({ height }: Pick<Pane, 'height'>) => height <= 400
/** Returns the height in pixels of the strip below a page, in which its navigation stands. */
export const navigationHeight = (window: Pick<Pane, 'height'>) => (isLow(window) ? 56 : 80)
/** A page that is made smaller stays at least this wide, in pixels, so that it can be read. */
const leastWidth = 440

/**
 * Returns the sheet of a page. As long as nobody has written on it, it is laid out for the window. After that it keeps the pane
 * in which it was written on, since texts, pictures and columns would stand elsewhere in another one.
 */
export function sheetOf(window: Pane, page: Item, writtenIn?: PaneShape): Sheet {
  const pane = writtenIn ? { ...window, ...writtenIn } : window
  const size = pageSize(pane, page)
  const widest = pageSize(window, page).width / size.width
  // The background of a fixed page is as high as its pane, and is shown whole.
  if (isFixedPage(page)) return { pane, ...size, fit: Math.min(widest, window.height / pane.height) }
  // On a phone on its side a page is as high as the window. A question fits it anyway.
  const whole = (window.height - navigationHeight(window)) / size.height
  const isShownWhole = isLow(window) && isPlacedPage(page.Type) && whole * size.width >= leastWidth
  return { pane, ...size, fit: isShownWhole ? Math.min(widest, whole) : widest }
}

/** Returns where a sheet lies on its page, in pixels of the window. The pan is kept as fractions of the page. */
export const placeOf = (
  { width, height, fit }: Sheet,
  { scale, positionLeft, positionTop }: { scale: number; positionLeft: number; positionTop: number },
) => ({ left: width * fit * positionLeft, top: height * fit * positionTop, scale: fit * scale })
export type SheetPlace = ReturnType<typeof placeOf>

/**
 * Returns the size of the area in which a page is scrolled, and where the page begins in it. It holds the page at 100 % and
 * wherever the user has moved and zoomed its content, so that all of it can be reached. Everything is in pixels of the window.
 */
export function scrollArea(page: Size, content: Size, { left, top }: Pick<SheetPlace, 'left' | 'top'>) {
  const from = { left: Math.max(0, -left), top: Math.max(0, -top) }
  return {
    ...from,
    width: from.left + Math.max(page.width, left + content.width),
    height: from.top + Math.max(page.height, top + content.height),
  }
}

/** Returns the CSS transform of a sheet, none where it lies as it was laid out. */
export const sheetTransform = ({ left, top, scale }: SheetPlace) =>
  left || top || scale !== 1 ? `translate(${left}px, ${top}px) scale(${scale})` : undefined
