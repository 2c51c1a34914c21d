import type { Item } from '../../records/item'

/** A pane, in pixels. Every stored measure of a page is a percentage of it. */
export interface Pane {
  width: number
  height: number
  /** width of the whole area before the panes divided it */
  width0: number
  /** pixels at the right kept free for a scroll bar: 21 or 0 */
  scrollWidth: number
}

/** To the nearest whole number, halves upwards. */
export const round = (x: number) => Math.floor(x + 0.5)
const twoDecimals = (x: number) => round(x * 100) / 100

/** Pages look alike on every screen: drawn pictures never have fewer pixels than this. */
const leastWidth = 1920

export function panePixels({ width, height, width0, scrollWidth }: Pane) {
  const widest = Math.max(width0, leastWidth)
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

/** The page in pixels. Without one the area is as high as it is wide. */
export function pageSize(pane: Pane, page?: Pick<Item, 'Bgfixed' | 'Bgheight'> | null) {
  const { vw2px, vw2px2, vh2px } = panePixels(pane)
  const width = vw2px(100) - pane.scrollWidth
  if (!page) return { width, height: vw2px2(100) }
  return { width, height: Number(page.Bgfixed) === 1 ? vh2px(page.Bgheight) : vw2px2(page.Bgheight) }
}

/**
 * The area that the panes share. The Android app turns its screen to the lesson, so there the orientation asked for counts
 * (1 landscape, 2 portrait), whatever the device still reports.
 */
export function areaSize(width: number, height: number, toolHeight: number, orient?: number) {
  const turned = orient !== undefined && (orient === 1) !== width > height
  return turned ? { width: height, height: width - toolHeight } : { width, height: height - toolHeight }
}

/** How the window is divided: 0 one pane, 1 two side by side, 2 three, 3 two stacked, 4 three. */
export function paneSize(split: number, width: number, height: number) {
  switch (split) {
    case 1:
      return { width: (width - 4) / 2, height: height - 2 }
    case 2:
      return { width: (width - 6) / 3, height: height - 2 }
    case 3:
      return { width: width - 2, height: (height - 4) / 2 }
    case 4:
      return { width: width - 2, height: (height - 6) / 3 }
    default:
      return { width, height }
  }
}
