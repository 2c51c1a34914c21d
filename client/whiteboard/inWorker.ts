import { runWorker } from '../core/files/worker'
import { createContext, type Drawable } from '../ink/pictures'
import type { Encoding, Jobs } from './pixelWorker'
// The worker is inlined, so that a writing area gets its answer also while the line is cut.
// oxlint-disable-next-line import/default -- Vite makes this export
import PixelWorker from './pixelWorker?worker&inline'

type Arguments<Job extends keyof Jobs> = Parameters<Jobs[Job]> extends [unknown, ...infer Rest] ? Rest : never

/** Returns a picture that can be given away. Its pixels are shared, and copied only when one of both is painted on. */
function share(picture: Drawable) {
  if (!(picture instanceof HTMLImageElement)) return createImageBitmap(picture)
  const context = createContext(picture)
  context.drawImage(picture, 0, 0, picture.width, picture.height)
  return context.canvas.transferToImageBitmap()
}

/** Runs a job on a picture in a worker. */
export async function inWorker<Job extends keyof Jobs>(
  job: Job,
  picture: Drawable,
  ...args: Arguments<Job>
): Promise<Awaited<ReturnType<Jobs[Job]>>> {
  const shared = await share(picture)
  return runWorker<Awaited<ReturnType<Jobs[Job]>>>(new PixelWorker(), { job, args: [shared, ...args] }, [shared])
}

/** Returns a picture as a file. */
export async function toFile(picture: Drawable, encoding?: Encoding) {
  const content = await inWorker('encode', picture, encoding)
  return new File([content], `temp.${content.type.replace('image/', '')}`, { type: content.type })
}
