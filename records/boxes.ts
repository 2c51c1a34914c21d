import { clamp } from './clamp'
import { isFixedPage, type Item } from './item'
import { type Item0, item0 } from './item0'

/** 0 the display face, 1 the effect face, which shows while an element is read */
export type Face = 0 | 1

/** The fields of an element's layout. Changes to them are drawn at once and saved for many elements together. */
export const layoutFields = [
  ...(['Left0', 'Top0', 'Width0', 'Height0', 'Angle0', 'Left1', 'Top1', 'Width1', 'Height1', 'Angle1'] as const),
  ...(['Indent', 'Lheight', 'Lspacing', 'Bgoffsetx', 'Bgoffsety', 'Bgratio', 'Fsize0', 'Fsize1'] as const),
] as const
export type ElementLayout = Pick<Item0, (typeof layoutFields)[number]>

export const boxFieldNames = ['Left0', 'Top0', 'Width0', 'Height0', 'Left1', 'Top1', 'Width1', 'Height1'] as const

/** A window is about half as high as it is wide. */
export const windowHeight = 50
/** Returns the page's height in percent of its width. The height of a fixed page is in percent of the window's. */
export const pageHeightOf = (page: Pick<Item, 'Bgheight' | 'Bgfixed'>) =>
  isFixedPage(page) ? (windowHeight * page.Bgheight) / 100 : page.Bgheight

/** Texts keep this distance from the page's left and right edges, in percent of its width. */
const textMargin = 2

/** Returns the first top at which a box is clear of the others: where it is, else further down, else anywhere on its page. */
function freeTop(
  { Left0, Top0, Width0, Height0 }: Pick<ElementLayout, 'Left0' | 'Top0' | 'Width0' | 'Height0'>,
  others: readonly ElementLayout[],
  pageHeight: number,
) {
  const beside = others.filter((other) => {
    const isBackground = 2 * other.Width0 * other.Height0 > 100 * pageHeight
    return !isBackground && other.Left0 < Left0 + Width0 && Left0 < other.Left0 + other.Width0
  })
  const isFree = (top: number) =>
    top + Height0 <= pageHeight &&
    beside.every((other) => other.Top0 >= top + Height0 - 0.01 || top >= other.Top0 + other.Height0 - 0.01)
  const tops = [0, Top0, ...beside.map((other) => other.Top0 + other.Height0)].toSorted((a, b) => a - b)
  return tops.find((top) => top >= Top0 && isFree(top)) ?? tops.find(isFree) ?? clamp(pageHeight - Height0, 0, Top0)
}

/**
 * Decides where new elements stand: one below the other, with room for their texts and clear of the `others` of their page. They
 * start from the boxes in `form`. Afterwards only their author changes them.
 */
export function placesFor(
  texts: readonly string[],
  form: ElementLayout,
  others: readonly ElementLayout[],
  page: Pick<Item, 'Bgheight' | 'Bgfixed'>,
): Partial<ElementLayout>[] {
  const pageHeight = pageHeightOf(page)
  const { Fsize0, Lheight } = form
  const lines = texts.map((text) => text.split('\n').map((line) => [...line].length * Fsize0))
  const longest = Math.max(...lines.flat()) + Fsize0 / 2
  const Width0 = Math.max(form.Width0, Math.min(longest, 100 - 2 * textMargin))
  // A text that is longer than the one before it starts where that does. The first one stands in the middle.
  const end = 100 - textMargin - Width0
  const startsAlike = form.Width0 !== item0.Width0 && form.Left0 <= end
  const Left0 =
    Width0 === form.Width0 || startsAlike ? form.Left0 : clamp(form.Left0 - (Width0 - form.Width0) / 2, textMargin, end)

  const heights = lines.map((widths) => {
    const rows = widths.reduce((sum, width) => sum + Math.max(1, Math.ceil(width / Width0)), 0)
    return Math.max(form.Height0, rows * Fsize0 * Lheight)
  })
  const total = heights.reduce((sum, height) => sum + height, 0)
  const top = freeTop({ Left0, Top0: form.Top0, Width0, Height0: total }, others, pageHeight)
  // More than the page has room for is closer together.
  const scale = Math.min(1, (pageHeight - top) / total)

  // It lights up where it stands, unless its author has given its effect a place.
  const effectDiffersFrom = (box: ElementLayout, face: Face) => sides.some((side) => form[`${side}1`] !== box[`${side}${face}`])
  const hasOwnEffect = effectDiffersFrom(form, 0) && effectDiffersFrom(item0, 1)
  let above = 0
  return heights.map((Height0) => {
    const Top0 = top + scale * above
    above += Height0
    const effect = { Left1: Left0, Top1: Top0, Width1: Width0, Height1: Height0, Fsize1: Fsize0 }
    return { Left0, Top0, Width0, Height0, ...(!hasOwnEffect && effect) }
  })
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
