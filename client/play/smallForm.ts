import { mediaKinds } from '../../records/media'
import type { Style } from './styles'

/** The longest side of a small form, in pixels. */
const smallPixels = 360
/** A picture below this size costs a tablet little memory. */
const photoPixels = 1000

interface Slot {
  Pictype_0: number
  Picfilename: string
  Picfilename_0: string
  Picwidth: number
  Picheight: number
}

/** Returns the small form of a photo, '' for other pictures. An animation has none that moves. */
export const smallFormOf = (slot: Slot) =>
  slot.Pictype_0 === mediaKinds.picture &&
  Math.max(slot.Picwidth, slot.Picheight) > photoPixels &&
  /\.(jpe?g|png)$/i.test(slot.Picfilename)
    ? slot.Picfilename_0
    : ''

/** Returns the file that shows a picture in a box of a card. A photo of 12 megapixels would take 48 MB of a tablet's memory. */
export function fileForBox(slot: Slot, { width, height }: Style) {
  const pixels = devicePixelRatio * Math.max(parseFloat(String(width)), parseFloat(String(height)))
  return (pixels <= smallPixels && smallFormOf(slot)) || slot.Picfilename
}
