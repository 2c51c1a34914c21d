import { runWorker } from '../core/files/worker'
import type { Matrix, Painting } from './Painting'
import { followPhoto, type Size } from './pictures'
import type { Jobs } from './pixelWorker'
// The worker is inlined, so that ink is merged also while the line is cut.
// oxlint-disable-next-line import/default -- Vite makes this export
import PixelWorker from './pixelWorker?worker&inline'

type Arguments<Job extends keyof Jobs> = Parameters<Jobs[Job]> extends [unknown, ...infer Rest] ? Rest : never

/** Runs a job on a picture in a worker. */
export async function inWorker<Job extends keyof Jobs>(
  job: Job,
  picture: Painting,
  ...args: Arguments<Job>
): Promise<Awaited<ReturnType<Jobs[Job]>>> {
  const shared = await picture.share()
  const parts = shared.layers.map((layer) => layer.picture)
  return runWorker<Awaited<ReturnType<Jobs[Job]>>>(new PixelWorker(), { job, picture: shared, args }, parts)
}

/** Returns a picture resized, turned or cropped. */
export const transformPicture = async (picture: Painting, size: Size, matrix: Matrix) =>
  followPhoto(await inWorker('transform', picture, size, matrix), picture.photoBytes)

/** Returns a picture stretched to another size. */
export const stretch = (picture: Painting, { width, height }: Size) =>
  transformPicture(picture, { width, height }, [width / picture.width, 0, 0, height / picture.height, 0, 0])

export type FileOptions = Omit<Arguments<'encode'>[0], 'photoBytes'>

/** Returns a picture as a file. */
export async function toFile(picture: Painting, options?: FileOptions) {
  const content = await inWorker('encode', picture, { ...options, photoBytes: picture.photoBytes })
  return new File([content], `temp.${content.type.replace('image/', '')}`, { type: content.type })
}
