import { clamp } from './clamp'
import { isFixedPage, type Item } from './item'
import { type Item0, item0 } from './item0'
import { pick } from './record'

/** 0 the display face, 1 the effect face, which shows while an element is read */
export type Face = 0 | 1

/** The fields of an element's layout. Changes to them are drawn at once and saved for many elements together. */
export const layoutFields = [
  ...(['Left0', 'Top0', 'Width0', 'Height0', 'Angle0', 'Left1', 'Top1', 'Width1', 'Height1', 'Angle1'] as const),
  ...(['Indent', 'Lheight', 'Lspacing', 'Bgoffsetx', 'Bgoffsety', 'Bgratio', 'Fsize0', 'Fsize1'] as const),
] as const
export type ElementLayout = Pick<Item0, (typeof layoutFields)[number]>

/** What each face has of its own: its box, and the size of its letters. */
const faceFields = ['Left', 'Top', 'Width', 'Height', 'Angle', 'Fsize'] as const

export const effectFieldNames = faceFields.map((field) => `${field}1` as const)

/** Returns the fields of an effect that has the place and the size of the display. */
const effectInPlace = (element: ElementLayout): Partial<ElementLayout> =>
  Object.fromEntries(faceFields.map((field) => [`${field}1`, element[`${field}0`]]))

export const isEffectInPlace = (element: ElementLayout) => sides.every((side) => element[`${side}0`] === element[`${side}1`])

/**
 * Every change of an element's layout passes here. An effect that stands where its element does stays with it, until its author
 * gives it a place of its own. `element` is as it was when he began: on its way a slider may pass the effect's value.
 */
export function withEffect(element: ElementLayout, changes: Partial<ElementLayout>): Partial<ElementLayout> {
  if (!isEffectInPlace(element)) return changes
  const following = faceFields.filter((field) => `${field}0` in changes && element[`${field}0`] === element[`${field}1`])
  return { ...Object.fromEntries(following.map((field) => [`${field}1`, changes[`${field}0`]])), ...changes }
}

export const boxFieldNames = ['Left0', 'Top0', 'Width0', 'Height0', 'Left1', 'Top1', 'Width1', 'Height1'] as const

/** What a school laptop shows of a page above the player's navigation, in percent of the page's width. */
const windowHeight = 37
/** Returns the page's height in percent of its width. The height of a fixed page is in percent of the window's. */
export const pageHeightOf = (page: Pick<Item, 'Bgheight' | 'Bgfixed'>) =>
  isFixedPage(page) ? (windowHeight * page.Bgheight) / 100 : page.Bgheight

/** New texts keep this distance from the page's edges, in percent of its width. */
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
  // Where nothing is in the way, what would end below the window starts higher.
  const start = beside.length ? Top0 : Math.min(Top0, Math.max(textMargin, windowHeight - Height0))
  const isFree = (top: number) =>
    top + Height0 <= pageHeight &&
    beside.every((other) => other.Top0 >= top + Height0 - 0.01 || top >= other.Top0 + other.Height0 - 0.01)
  const tops = [0, start, ...beside.map((other) => other.Top0 + other.Height0)].toSorted((a, b) => a - b)
  const free = tops.find((top) => top >= start && isFree(top)) ?? tops.find(isFree)
  // Without room for all it begins below the others, if these leave half of the page.
  const end = tops.at(-1)!
  return free ?? (2 * end < pageHeight ? end : clamp(pageHeight - Height0, 0, start))
}

const round = (value: number) => Math.round(value * 100) / 100

/**
 * Decides where new elements stand, and how large their letters are: one below the other, with room for their texts and clear of
 * the `others` of their page. They start from the boxes in `form`. Afterwards only their author changes them.
 */
export function placesFor(
  texts: readonly string[],
  form: ElementLayout,
  others: readonly ElementLayout[],
  page: Pick<Item, 'Bgheight' | 'Bgfixed'>,
) {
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
  // Lines that the page has no room for are closer together, and their letters smaller.
  const scale = texts.length > 1 ? Math.min(1, (pageHeight - top) / total) : 1

  // They light up where they stand, unless their author has given the effect a place.
  const hasEffect = sides.some((side) => form[`${side}1`] !== item0[`${side}1`])
  const start = hasEffect ? form : { ...form, ...effectInPlace(form) }
  let above = 0
  return heights.map((height) => {
    const box = { Left0: round(Left0), Top0: round(top + scale * above), Width0: round(Width0), Height0: round(scale * height) }
    above += height
    const placed = withEffect(start, { ...box, Fsize0: round(scale * Fsize0) })
    return pick({ ...start, ...placed }, [...boxFieldNames, 'Angle1', 'Fsize0', 'Fsize1'])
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
