import { clamp } from './clamp'
import { isFixedPage, type Item } from './item'
import type { Item0 } from './item0'

/** 0 the display face, 1 the effect face, which shows while an element is read */
export type Face = 0 | 1

/** The fields of an element's layout. Changes to them are drawn at once and saved for many elements together. */
export const layoutFields = [
  ...(['Left0', 'Top0', 'Width0', 'Height0', 'Angle0', 'Left1', 'Top1', 'Width1', 'Height1', 'Angle1'] as const),
  ...(['Indent', 'Lheight', 'Lspacing', 'Bgoffsetx', 'Bgoffsety', 'Bgratio', 'Fsize0', 'Fsize1'] as const),
] as const
export type ElementLayout = Pick<Item0, (typeof layoutFields)[number]>

export const boxFieldNames = ['Left0', 'Top0', 'Width0', 'Height0', 'Left1', 'Top1', 'Width1', 'Height1'] as const

/** The effect face lies on the display face, and looks as large. */
export const isInPlace = (element: ElementLayout) =>
  (['Left', 'Top', 'Width', 'Height', 'Fsize'] as const).every((side) => element[`${side}0`] === element[`${side}1`])

/** A text's box leaves a margin at both sides of its page. */
export const maxTextWidth = 96

const lengthsOfLines = (text: string) => text.split('\n').map((line) => [...line].length)
/** Sizes are in percent of the page's width, and a character is as wide as its font size. */
export const textWidth = (text: string, size: number) => size * (Math.max(...lengthsOfLines(text)) + 0.5)

/** Returns the height that a text takes in an element's box, in percent of the page's width. */
export function heightOfText(text: string, element: ElementLayout, face: Face, width = element[`Width${face}`]) {
  const size = element[`Fsize${face}`]
  const rows = lengthsOfLines(text).reduce((sum, length) => sum + Math.ceil((length || 1) / Math.floor(width / size || 1)), 0)
  return rows * size * element.Lheight
}

/** Returns both boxes enlarged to hold a text: first wider on both sides while the page has room, then higher. They never shrink. */
export function growToFit(text: string, element: ElementLayout): Partial<ElementLayout> {
  const grown = ([0, 1] as const).map((face) => {
    const [left, oldWidth, size] = [element[`Left${face}`], element[`Width${face}`], element[`Fsize${face}`]]
    const width = clamp(textWidth(text, size), oldWidth, maxTextWidth)
    return {
      [`Left${face}`]: width > oldWidth ? clamp(left - (width - oldWidth) / 2, 2, 98 - width) : left,
      [`Width${face}`]: width,
      [`Height${face}`]: Math.max(element[`Height${face}`], Math.ceil(heightOfText(text, element, face, width))),
    }
  })
  return Object.assign({}, ...grown)
}

/**
 * Returns the boxes of a text whose letters are larger than in `own`: wider while the page has room, then higher. The edge at which
 * the text stands holds, or its middle.
 */
export function enlarge(element: ElementLayout & Pick<Item0, 'Title' | 'Textalign'>, own: ElementLayout): Partial<ElementLayout> {
  const { Title, Textalign } = element
  const grown = ([0, 1] as const).map((face) => {
    const [left, oldWidth, size] = [own[`Left${face}`], own[`Width${face}`], element[`Fsize${face}`]]
    if (size <= own[`Fsize${face}`]) return {}
    const [middle, right] = [left + oldWidth / 2, left + oldWidth]
    const isCentred = Textalign === 'center'
    const room = isCentred ? 2 * Math.min(middle - 2, 98 - middle) : Textalign === 'right' ? right - 2 : 98 - left
    const width = clamp(textWidth(Title, size), oldWidth, Math.max(oldWidth, room))
    return {
      [`Left${face}`]: isCentred ? middle - width / 2 : Textalign === 'right' ? right - width : left,
      [`Width${face}`]: width,
      [`Height${face}`]: Math.max(own[`Height${face}`], Math.ceil(heightOfText(Title, element, face, width))),
    }
  })
  return Object.assign({}, ...grown)
}

/** A window is about half as high as it is wide. */
export const windowHeight = 50
/** Below this, a player's buttons may cover what stands in the window. */
export const readableHeight = 41

/** Returns the page's height in percent of its width. The height of a fixed page is in percent of the window's. */
export const pageHeightOf = (page: Pick<Item, 'Bgheight' | 'Bgfixed'>) =>
  isFixedPage(page) ? (windowHeight * page.Bgheight) / 100 : page.Bgheight

/**
 * Returns a free top for a new box: `top` itself, else below the existing boxes, else above them. A box at least half as high
 * as the page counts as background. It returns undefined if there is no room above `bottom`.
 */
export function freeTop(top: number, height: number, others: readonly ElementLayout[], pageHeight: number, bottom = pageHeight) {
  const boxes = others.filter(({ Height0 }) => Height0 < pageHeight / 2)
  const isFree = (at: number) => boxes.every(({ Top0, Height0 }) => at + height <= Top0 || Top0 + Height0 <= at)
  const bottoms = boxes.map(({ Top0, Height0 }) => Top0 + Height0).toSorted((a, b) => a - b)
  const tops = [top, ...bottoms.filter((at) => at > top), 2, ...bottoms]
  return tops.find((at) => at + height <= bottom && isFree(at))
}

/** Returns a face's box with its width unchanged and its height `aspectRatio` times that, scaled down to fit the page. */
export function fitToAspectRatio(
  element: ElementLayout,
  face: Face,
  aspectRatio: number,
  pageHeight: number,
): Partial<ElementLayout> {
  const width = Math.min(element[`Width${face}`], (pageHeight * 0.9) / aspectRatio)
  const height = Math.round(width * aspectRatio * 100) / 100
  return {
    [`Width${face}`]: width,
    [`Height${face}`]: height,
    [`Top${face}`]: Math.min(element[`Top${face}`], pageHeight - height),
  }
}

export const sides = ['Left', 'Top', 'Width', 'Height'] as const
export type Side = (typeof sides)[number]

/** Returns the allowed range of a side. A box's centre stays on the page, which is `Bgheight` percent of its width high. */
export function rangeOf(
  side: Side,
  face: Face,
  box: ElementLayout,
  { Bgwidth, Bgheight, Bgfixed }: Pick<Item, 'Bgwidth' | 'Bgheight' | 'Bgfixed'>,
): [min: number, max: number] {
  const [width, height] = [box[`Width${face}`], box[`Height${face}`]]
  const fixed = isFixedPage({ Bgfixed })
  // The minimum is a whole number, because a slider counts its steps from there.
  if (side === 'Left') return [-Math.floor(width / 2), Bgwidth - width / 2]
  if (side === 'Top') return [-Math.floor(height / 2), fixed ? 99 : Bgheight - height / 2]
  return [0, side === 'Width' ? Bgwidth : fixed ? 100 : Bgheight]
}
