import { join } from 'node:path'
import sharp from 'sharp'
import { type FileKind, mediaKinds } from '../../records/media'
import { limitConcurrency } from '../services/limitConcurrency'
import { ffmpeg } from './ffmpeg'
import { type FileInfo, sharpLimits } from './inspect'

/** The longest side of a thumbnail, enough for a tile on a high-density screen. */
const maxSidePixels = 360

/** sharp runs on the four threads that also read every file. Some must stay free, or all requests wait. */
export const withSharpThread = limitConcurrency(2)

type Shrink = (file: string, info: FileInfo, workFolder: string) => Promise<string>
/** Sounds and packages have no thumbnail. */
const shrinks: Record<FileKind, Shrink | undefined> = {
  [mediaKinds.picture]: shrinkPicture,
  [mediaKinds.video]: shrinkVideo,
  [mediaKinds.sound]: undefined,
  [mediaKinds.package]: undefined,
}

/** Makes the thumbnail that lists show, in the work folder. */
export async function makeThumbnail(file: string, info: FileInfo, workFolder: string) {
  const path = await shrinks[info.Type]?.(file, info, workFolder)
  return path === undefined ? undefined : { Type: info.Type, path }
}

/** Writes a still picture and returns its path. Only an SVG is enlarged. */
async function shrinkPicture(file: string, { extension }: FileInfo, workFolder: string) {
  const path = join(workFolder, 'thumbnail.webp')
  const box = { width: maxSidePixels, height: maxSidePixels, fit: 'inside', withoutEnlargement: extension !== 'svg' } as const
  const thumbnail = sharp(file, sharpLimits).timeout({ seconds: 30 }).autoOrient().resize(box).webp({ quality: 82 })
  await withSharpThread(() => thumbnail.toFile(path))
  return path
}

/** Writes the first four seconds without sound and returns their path. */
async function shrinkVideo(file: string, { demuxer }: FileInfo, workFolder: string) {
  const path = join(workFolder, 'thumbnail.mp4')
  const scale = `fps=12,scale=${maxSidePixels}:${maxSidePixels}:force_original_aspect_ratio=decrease:force_divisible_by=2`
  const encoding = ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '30', '-pix_fmt', 'yuv420p', '-movflags', '+faststart']
  await ffmpeg('-f', demuxer!, '-i', file, '-t', '4', '-an', '-vf', scale, ...encoding, path)
  return path
}
