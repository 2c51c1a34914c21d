import { floodFill, type Rgba } from '../ink/floodFill'
import { createContext, type Size } from '../ink/pictures'
import type { Box } from '../kit/box'
import { contentBox, refineBoard } from './edges'

/** The six numbers of a canvas transform. */
export type Matrix = [number, number, number, number, number, number]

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

  /** Returns nothing when the fill changes nothing. */
  fill(picture: ImageBitmap, x: number, y: number, colour: Rgba, tolerance: number) {
    const image = pixelsOf(picture)
    return floodFill(image, x, y, colour, tolerance) ? createImageBitmap(image) : undefined
  },

  refineBoard: (picture: ImageBitmap, shown: Size, board: Box, inwards: boolean) =>
    refineBoard(pixelsOf(picture), shown, board, inwards),

  /** Returns a PNG file; with `trims` its transparent margins are cut off. */
  encode(picture: ImageBitmap, trims: boolean) {
    const box = trims ? contentBox(pixelsOf(picture)) : undefined
    return paint(picture, box, box && [1, 0, 0, 1, -box.left, -box.top]).canvas.convertToBlob()
  },
}
export type Jobs = typeof jobs

async function run({ job, args }: { job: keyof Jobs; args: unknown[] }) {
  const result: unknown = await Reflect.apply(jobs[job], undefined, args)
  postMessage(result, { transfer: result instanceof ImageBitmap ? [result] : [] })
}

addEventListener('message', ({ data }) => run(data).catch(reportError))
