import { runWorker } from '../core/files/worker'
import { createContext, type Drawable } from '../ink/pictures'
import type { Encoding, Jobs } from './pixelWorker'
// The worker is inlined, so that a writing area gets its answer also while the line is cut.
// oxlint-disable-next-line import/default -- Vite makes this export
import PixelWorker from './pixelWorker?worker&inline'

type Arguments<Job extends keyof Jobs> = Parameters<Jobs[Job]> extends [unknown, ...infer Rest] ? Rest : never

/** Runs a job in a worker. The pixels of the canvas are moved there, which leaves it empty. */
export function inWorker<Job extends keyof Jobs>(job: Job, canvas: OffscreenCanvas, ...args: Arguments<Job>) {
  const picture = canvas.transferToImageBitmap()
  return runWorker<Awaited<ReturnType<Jobs[Job]>>>(new PixelWorker(), { job, args: [picture, ...args] }, [picture])
}

/** Returns a canvas as a file, and leaves the canvas empty. */
export async function toFile(canvas: OffscreenCanvas, encoding?: Encoding) {
  const content = await inWorker('encode', canvas, encoding)
  return new File([content], `temp.${content.type.replace('image/', '')}`, { type: content.type })
}

/** Returns a copy of a picture that can be given to the worker. */
export function copyOf(picture: Drawable) {
  const context = createContext(picture)
  context.drawImage(picture, 0, 0, picture.width, picture.height)
  return context.canvas
}
