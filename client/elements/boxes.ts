import type { Item } from '../../records/item'
import type { Item0 } from '../../records/item0'
import { toBody } from '../../records/record'
import type { Face } from '../play/styles'

/** How an element stands on its page. This shows while it changes, and is saved for many elements at once. */
export const placing = [
  ...(['Left0', 'Top0', 'Width0', 'Height0', 'Angle0', 'Left1', 'Top1', 'Width1', 'Height1', 'Angle1'] as const),
  ...(['Indent', 'Lheight', 'Lspacing', 'Bgoffsetx', 'Bgoffsety', 'Bgratio', 'Fsize0', 'Fsize1'] as const),
] as const
export type Placing = Pick<Item0, (typeof placing)[number]>

/** One row of `updateItem0positions`. */
export const positionBody = (element: Pick<Item0, 'ID'> & Placing) => ({ ...toBody(element, placing), id: element.ID })

export const sides = ['Left', 'Top', 'Width', 'Height'] as const
export type Side = (typeof sides)[number]

/** From where to where a side may go: the middle of a box stays on its page, which is `Bgheight` percent of its width high. */
export function rangeOf(
  side: Side,
  face: Face,
  box: Placing,
  { Bgwidth, Bgheight, Bgfixed }: Pick<Item, 'Bgwidth' | 'Bgheight' | 'Bgfixed'>,
): [min: number, max: number] {
  const [width, height] = [box[`Width${face}`], box[`Height${face}`]]
  const fixed = Number(Bgfixed) === 1
  // Whole numbers to begin with: a slider counts its steps from there.
  if (side === 'Left') return [-Math.floor(width / 2), Bgwidth - width / 2]
  if (side === 'Top') return [-Math.floor(height / 2), fixed ? 99 : Bgheight - height / 2]
  return [0, side === 'Width' ? Bgwidth : fixed ? 100 : Bgheight]
}
