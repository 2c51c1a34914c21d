import { runWorker } from '../core/files/worker'
import { createContext, type Drawable } from '../ink/pictures'
import type { Encoding, Jobs } from './pixelWorker'

type Arguments<Job extends keyof Jobs> = Parameters<Jobs[Job]> extends [unknown, ...infer Rest] ? Rest : never

/** Runs a job in a worker. The pixels of the canvas are moved there, which leaves it empty. */
export function inWorker<Job extends keyof Jobs>(job: Job, canvas: OffscreenCanvas, ...args: Arguments<Job>) {
  const picture = canvas.transferToImageBitmap()
  const worker = new Worker(new URL('./pixelWorker.ts', import.meta.url), { type: 'module' })
  return runWorker<Awaited<ReturnType<Jobs[Job]>>>(worker, { job, args: [picture, ...args] }, [picture])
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
