import type { SnapdomPlugin } from '@zumer/snapdom'
import { loadCode } from '../core/loadCode'
import type { Box } from '../kit/box'

interface SnapshotOptions {
  /** pixels of the picture for one CSS pixel */
  scale: number
  /** The part to keep, in CSS pixels from the element's top left corner; by default all of it. A turned part is set upright. */
  region?: Box
  /** selectors of what is left out */
  exclude?: string[]
}

/** Safari draws an element before its large pictures are decoded, unless they say that they are needed at once. */
const decodeAtOnce: SnapdomPlugin = {
  name: 'decode-at-once',
  pure: true,
  afterClone({ clone }) {
    clone?.querySelectorAll('img').forEach((image) => (image.decoding = 'sync'))
  },
}

/** Returns a picture of an element as it is drawn, with videos as their current frame. The renderer loads on first use. */
export async function snapshot(
  element: HTMLElement,
  { scale, region, exclude = [] }: SnapshotOptions,
): Promise<HTMLCanvasElement> {
  const { snapdom } = await loadCode(() => import('@zumer/snapdom'))
  const leftOut = ['.film-sound', ...exclude]
  const whole = await snapdom.toCanvas(element, { scale, dpr: 1, exclude: leftOut, embedFonts: true, plugins: [decodeAtOnce] })
  if (!region) return whole
  const [width, height] = [region.width, region.height].map((side) => Math.max(1, Math.round(side * scale)))
  const part = Object.assign(document.createElement('canvas'), { width, height })
  const context = part.getContext('2d')!
  context.translate(part.width / 2, part.height / 2)
  context.rotate((-(region.angle ?? 0) * Math.PI) / 180)
  context.drawImage(whole, -region.left * scale - part.width / 2, -region.top * scale - part.height / 2)
  return part
}
