import { toDataUrl } from '../core/files/content'
import type { Box } from '../kit/box'
import { contentBox, refineBoard } from './edges'
import { type Encoding, encodePicture } from './encodePicture'
import { floodFill, type Rgba } from './floodFill'
import type { Matrix, Shared } from './Painting'
import { createContext, type Size } from './pictures'

type Context = OffscreenCanvasRenderingContext2D

function assemble({ width, height, turn, layers }: Shared) {
  const context = createContext({ width, height })
  context.setTransform(...turn)
  for (const { picture, left, top } of layers) {
    context.clearRect(left, top, picture.width, picture.height)
    context.drawImage(picture, left, top)
    picture.close()
  }
  context.resetTransform()
  return context
}

function paint({ canvas }: Context, size: Size, matrix: Matrix) {
  const context = createContext(size)
  context.setTransform(...matrix)
  context.drawImage(canvas, 0, 0)
  return context
}
const pixelsOf = (context: Context) => context.getImageData(0, 0, context.canvas.width, context.canvas.height)

/** The work on pixels that would freeze the page on a large picture. */
const jobs = {
  /** Resizes, turns or crops a picture onto a canvas of `size`. */
  transform: (picture: Context, size: Size, matrix: Matrix) => paint(picture, size, matrix).canvas.transferToImageBitmap(),

  /** Returns the picture with the flood fill from a pixel, and the area that this has changed. */
  fill(picture: Context, x: number, y: number, colour: Rgba, tolerance: number) {
    const image = pixelsOf(picture)
    const area = floodFill(image, x, y, colour, tolerance)
    if (!area) return undefined
    picture.putImageData(image, 0, 0, area.left, area.top, area.width, area.height)
    return { area, picture: picture.canvas.transferToImageBitmap() }
  },

  refineBoard: (picture: Context, shown: Size, board: Box, inwards: boolean) =>
    refineBoard(pixelsOf(picture), shown, board, inwards),

  /** Returns the picture as the data URL of a PNG, and decoded. */
  async store({ canvas }: Context) {
    return { url: await toDataUrl(await canvas.convertToBlob()), picture: canvas.transferToImageBitmap() }
  },

  /** Returns what was written as the data URL of a PNG, or '' when all of it was cleared or erased. */
  write: async (picture: Context) =>
    new Uint32Array(pixelsOf(picture).data.buffer).some(Boolean) ? toDataUrl(await picture.canvas.convertToBlob()) : '',

  /** Returns the picture as a file; with `trims` its transparent margins are cut off. */
  encode(picture: Context, { trims, ...encoding }: Encoding & { trims?: boolean }) {
    const box = trims ? contentBox(pixelsOf(picture)) : undefined
    return encodePicture(box ? paint(picture, box, [1, 0, 0, 1, -box.left, -box.top]) : picture, encoding)
  },
}
export type Jobs = typeof jobs

async function run({ job, picture, args }: { job: keyof Jobs; picture: Shared; args: unknown[] }) {
  const result: unknown = await Reflect.apply(jobs[job], undefined, [assemble(picture), ...args])
  const made = result instanceof ImageBitmap ? result : (result as { picture?: ImageBitmap } | undefined)?.picture
  postMessage(result, { transfer: made ? [made] : [] })
}

addEventListener('message', ({ data }) => run(data).catch(reportError))
