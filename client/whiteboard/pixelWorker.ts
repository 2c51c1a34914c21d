import { floodFill, type Rgba } from '../ink/floodFill'
import { createContext, type Size } from '../ink/pictures'
import type { Box } from '../kit/box'
import { contentBox, refineBoard } from './edges'

/** The six numbers of a canvas transform. */
export type Matrix = [number, number, number, number, number, number]

export interface Encoding {
  trims?: boolean
  maxBytes?: number
}

function paint(picture: ImageBitmap, size: Size = picture, matrix: Matrix = [1, 0, 0, 1, 0, 0]) {
  const context = createContext(size)
  context.setTransform(...matrix)
  context.drawImage(picture, 0, 0)
  return context
}
const pixelsOf = (picture: ImageBitmap) => paint(picture).getImageData(0, 0, picture.width, picture.height)

/** The work on pixels that would freeze the page on a large picture. */
const jobs = {
  /** Resizes, turns, flips or crops a picture onto a canvas of `size`. */
  transform: (picture: ImageBitmap, size: Size, matrix: Matrix) => paint(picture, size, matrix).canvas.transferToImageBitmap(),

  async fill(picture: ImageBitmap, x: number, y: number, colour: Rgba, tolerance: number) {
    const image = pixelsOf(picture)
    const area = floodFill(image, x, y, colour, tolerance)
    return area && { area, picture: await createImageBitmap(image, area.left, area.top, area.width, area.height) }
  },

  refineBoard: (picture: ImageBitmap, shown: Size, board: Box, inwards: boolean) =>
    refineBoard(pixelsOf(picture), shown, board, inwards),

  /**
   * Returns a PNG file; with `trims` its transparent margins are cut off. A photograph whose PNG would exceed `maxBytes` is
   * compressed instead, with all its pixels.
   */
  async encode(picture: ImageBitmap, { trims = false, maxBytes = Infinity }: Encoding = {}) {
    const box = trims ? contentBox(pixelsOf(picture)) : undefined
    const { canvas } = paint(picture, box, box && [1, 0, 0, 1, -box.left, -box.top])
    const png = await canvas.convertToBlob()
    if (png.size <= maxBytes) return png
    const isOpaque = pixelsOf(picture).data.every((value, i) => i % 4 < 3 || value === 255)
    return canvas.convertToBlob({ type: isOpaque ? 'image/jpeg' : 'image/webp', quality: 0.92 })
  },
}
export type Jobs = typeof jobs

async function run({ job, args }: { job: keyof Jobs; args: [ImageBitmap, ...unknown[]] }) {
  const result: unknown = await Reflect.apply(jobs[job], undefined, args)
  // While the worker holds the picture, the page can't paint on it without copying it.
  args[0].close()
  const picture = result instanceof ImageBitmap ? result : (result as { picture?: ImageBitmap } | undefined)?.picture
  postMessage(result, { transfer: picture ? [picture] : [] })
}

addEventListener('message', ({ data }) => run(data).catch(reportError))
