import type { Item } from '../../records/item'
import type { Item0 } from '../../records/item0'
import { toBody } from '../../records/record'
import type { Face } from '../play/styles'

/** How an element stands on its page. This shows while it changes, and is saved for many elements at once. */
export const layoutFields = [
  ...(['Left0', 'Top0', 'Width0', 'Height0', 'Angle0', 'Left1', 'Top1', 'Width1', 'Height1', 'Angle1'] as const),
  ...(['Indent', 'Lheight', 'Lspacing', 'Bgoffsetx', 'Bgoffsety', 'Bgratio', 'Fsize0', 'Fsize1'] as const),
] as const
export type ElementLayout = Pick<Item0, (typeof layoutFields)[number]>

/** One row of `updateItem0positions`. */
export const positionBody = (element: Pick<Item0, 'ID'> & ElementLayout) => ({ ...toBody(element, layoutFields), id: element.ID })

/**
 * Boxes that hold a text: wider to both sides while the page has room, then higher. They never shrink. Sizes are percent of the
 * page's width, and a character is as wide as its size.
 */
export function growToFit(text: string, element: ElementLayout): Partial<ElementLayout> {
  const lines = text.split('\n').map((line) => [...line].length)
  const room = ([0, 1] as const).map((face) => {
    const [left, before, size] = [element[`Left${face}`], element[`Width${face}`], element[`Fsize${face}`]]
    const width = Math.max(before, Math.min(size * (Math.max(...lines) + 0.5), 96))
    const rows = lines.reduce((sum, length) => sum + Math.ceil((length || 1) / Math.floor(width / size || 1)), 0)
    return {
      [`Left${face}`]: width > before ? Math.max(2, Math.min(left - (width - before) / 2, 98 - width)) : left,
      [`Width${face}`]: width,
      [`Height${face}`]: Math.max(element[`Height${face}`], Math.ceil(rows * size * element.Lheight)),
    }
  })
  return Object.assign({}, ...room)
}

/** Percent of its width. A fixed page is as high as the window: about half its width. */
export const pageHeightOf = ({ Bgheight, Bgfixed }: Pick<Item, 'Bgheight' | 'Bgfixed'>) => (Number(Bgfixed) === 1 ? 50 : Bgheight)

/**
 * The top of a new box that would stand at `top`: under what stands there already, or else above it, while the page is high
 * enough. What covers half of the page is its background.
 */
export function freeTop(top: number, height: number, others: readonly ElementLayout[], page: number) {
  const boxes = others.filter(({ Height0 }) => Height0 < page / 2)
  const isFree = (at: number) => boxes.every(({ Top0, Height0 }) => at + height <= Top0 || Top0 + Height0 <= at)
  const under = boxes.map(({ Top0, Height0 }) => Top0 + Height0).toSorted((a, b) => a - b)
  const tops = [top, ...under.filter((at) => at > top), 2, ...under]
  return tops.find((at) => at + height <= page && isFree(at)) ?? top
}

/** A face as wide as before and as high as its picture asks for, `shape` times its width; smaller where the page ends. */
export function fitToAspectRatio(element: ElementLayout, face: Face, shape: number, page: number): Partial<ElementLayout> {
  const width = Math.min(element[`Width${face}`], (page * 0.9) / shape)
  const height = Math.round(width * shape * 100) / 100
  return { [`Width${face}`]: width, [`Height${face}`]: height, [`Top${face}`]: Math.min(element[`Top${face}`], page - height) }
}

export const sides = ['Left', 'Top', 'Width', 'Height'] as const
export type Side = (typeof sides)[number]

/** From where to where a side may go: the middle of a box stays on its page, which is `Bgheight` percent of its width high. */
export function rangeOf(
  side: Side,
  face: Face,
  box: ElementLayout,
  { Bgwidth, Bgheight, Bgfixed }: Pick<Item, 'Bgwidth' | 'Bgheight' | 'Bgfixed'>,
): [min: number, max: number] {
  const [width, height] = [box[`Width${face}`], box[`Height${face}`]]
  const fixed = Number(Bgfixed) === 1
  // Whole numbers to begin with: a slider counts its steps from there.
  if (side === 'Left') return [-Math.floor(width / 2), Bgwidth - width / 2]
  if (side === 'Top') return [-Math.floor(height / 2), fixed ? 99 : Bgheight - height / 2]
  return [0, side === 'Width' ? Bgwidth : fixed ? 100 : Bgheight]
}
