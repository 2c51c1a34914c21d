import { isFixedPage, type Item } from '../../records/item'
import { orientations } from '../../records/lesson'
import { splitLayout } from '../core/split'

/** A pane, in pixels. Every stored measure of a page is a percentage of it. */
export interface Pane {
  width: number
  height: number
  /** width of the whole area before the panes divided it */
  width0: number
  /** pixels at the right kept free for a scroll bar: 21 or 0 */
  scrollWidth: number
}

/** Rounds to the nearest whole number, halves upwards. */
export const round = (x: number) => Math.floor(x + 0.5)
const twoDecimals = (x: number) => round(x * 100) / 100

/** Drawings are at least this many pixels wide, so that they look alike on every screen. */
const minDrawingWidth = 1920

export function panePixels({ width, height, width0, scrollWidth }: Pane) {
  const widest = Math.max(width0, minDrawingWidth)
  return {
    /** percent of the pane's width */
    vw2px: (t: number) => round((t * width) / 100),
    /** percent of the page's width: boxes, font sizes and heights of elements */
    vw2px2: (t: number) => round((t * (width - scrollWidth)) / 100),
    /** the same for letters and lines, which break at the same places on every screen only when nothing is rounded */
    letter2px: (t: number) => twoDecimals((t * (width - scrollWidth)) / 100),
    /** percent of the pane's height */
    vh2px: (t: number) => round((t * height) / 100),
    /** the same for the picture that is drawn on a page, whatever the pane */
    vw2px0: (t: number) => round((t * widest) / 100),
    vw2px20: (t: number) => round((t * (widest - scrollWidth)) / 100),
    /** back to percent, as stored */
    px2vw2: (p: number) => twoDecimals((p / (width - scrollWidth)) * 100),
    px2vw: (p: number) => twoDecimals((p / width) * 100),
    px2vh: (p: number) => twoDecimals((p / height) * 100),
  }
}

/** Returns a page's size in pixels. Without a page the area is square. */
export function pageSize(pane: Pane, page?: Pick<Item, 'Bgfixed' | 'Bgheight'> | null) {
  const { vw2px, vw2px2, vh2px } = panePixels(pane)
  const width = vw2px(100) - pane.scrollWidth
  if (!page) return { width, height: vw2px2(100) }
  return { width, height: isFixedPage(page) ? vh2px(page.Bgheight) : vw2px2(page.Bgheight) }
}

/**
 * Returns the area that the panes share. The Android app rotates its screen to fit the lesson, so there the requested
 * orientation counts, whatever the device still reports.
 */
export function areaSize(width: number, height: number, toolHeight: number, orient?: number) {
  const turned = orient !== undefined && (orient === orientations.landscape) !== width > height
  return turned ? { width: height, height: width - toolHeight } : { width, height: height - toolHeight }
}

/** Returns the size of one pane; see `splitLayouts`. The panes of a split window each lose two pixels to their border. */
export function paneSize(split: number, width: number, height: number) {
  const { panes, isStacked } = splitLayout(split)
  if (panes === 1) return { width, height }
  const [columns, rows] = isStacked ? [1, panes] : [panes, 1]
  return { width: (width - 2 * columns) / columns, height: (height - 2 * rows) / rows }
}
