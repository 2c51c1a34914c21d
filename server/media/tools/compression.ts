import { copyFile, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import sharp, { type Sharp } from 'sharp'
import { mediaKinds } from '../../../records/media'
import { compressionTargets, minSidePixels, outputsVideo } from '../../../records/mediaTools'
import { editsMedium } from '../../access/media'
import type { ServerContext } from '../../db/context'
import { type Call, done, type Endpoints, refuse } from '../../http/endpoint'
import { type Keys, text, wholeNumbers } from '../../http/values'
import { mediaPath } from '../files'
import { sharpLimits } from '../inspect'
import { withSharpThread } from '../thumbnail'
import { editablePicture, rewriteFile, runTool, setThumbnail } from './rewrite'
import { joinClips, openVideo, scaleTo, slowFfmpeg, videoEncodings } from './video'

type CompressCall = Call<Keys<'id' | 'target' | 'width' | 'height' | 'volume' | 'frames' | 'size' | 'format'>>

/** `quality` is in percent. */
type Encoding = (picture: Sharp, quality: number) => Sharp
const jpeg: Encoding = (picture, quality) => picture.flatten({ background: 'white' }).jpeg({ quality, mozjpeg: true })
const pictureEncodings = new Map<string, Encoding>([
  ['jpg', jpeg],
  ['jpeg', jpeg],
  ['png', (picture, quality) => picture.png({ palette: true, quality, effort: 4 })],
  ['webp', (picture, quality) => picture.webp({ quality })],
  ['avif', (picture, quality) => picture.avif({ quality, effort: 2 })],
  ['gif', (picture, quality) => picture.gif({ colours: Math.round(quality * 3) })],
])
const animatedFormats = ['gif', 'webp']
const qualities = { best: 85, step: 20, lowest: 45 }

/**
 * Encodes a picture. To get within `kilobytes`, it lowers the quality first and then the pixels. If that is 0, the quality gives
 * way until the file is no larger than one of the same format was, and what can't be made smaller stays as it is.
 */
async function encodePicture(file: string, format: string, size: { width: number; height: number }, kilobytes: number) {
  let { width, height } = size
  const before = await sharp(file, sharpLimits).metadata()
  const isSameFormat = before.format?.replace('heif', 'avif') === format.replace('jpg', 'jpeg')
  const isSameSize = before.autoOrient.width === width && before.autoOrient.height === height
  const maxBytes = kilobytes * 1024 || (isSameFormat ? (await stat(file)).size : Infinity)
  let quality = qualities.best
  while (Math.min(width, height) >= minSidePixels) {
    const picture = sharp(file, { ...sharpLimits, animated: animatedFormats.includes(format) }).timeout({ seconds: 60 })
    const resized = picture.autoOrient().resize(width, height, { fit: 'fill' })
    const encoded = await withSharpThread(() => pictureEncodings.get(format)!(resized, quality).toBuffer())
    const excess = encoded.length / maxBytes
    if (excess <= 1) return encoded
    if (quality > qualities.lowest) quality -= qualities.step
    else if (!kilobytes) return isSameSize ? readFile(file) : encoded
    else [width, height] = [width, height].map((side) => Math.floor((0.95 * side) / Math.sqrt(excess))) as [number, number]
  }
  return refuse('无法压缩到这么小！')
}

/** Writes a video's frame, counted from 1, as a picture and returns its path. */
async function extractFrame(file: string, frame: number, workFolder: string) {
  const video = await openVideo(file)
  if (frame < 1 || frame > video.Frames) refuse('视频里没有这一帧！')
  const png = join(workFolder, 'frame')
  await slowFfmpeg(
    ...video.input,
    '-vf',
    `trim=start_frame=${frame - 1}`,
    '-frames:v',
    '1',
    '-c:v',
    'png',
    '-f',
    'image2pipe',
    png,
  )
  return png
}

/** The endpoints that re-encode a stored picture or video, or its thumbnail. */
export function compressionEndpoints(context: ServerContext): Endpoints {
  async function compress(id: number, { body }: CompressCall) {
    const picture = editablePicture(context, id)
    const keys = ['target', 'width', 'height', 'volume', 'frames', 'size'] as const
    const { target, width, height, volume, frames, size } = wholeNumbers(body, keys)
    const format = text(body.format).toLowerCase()
    const toVideo = outputsVideo(picture.Type, target)
    if (!Object.values(compressionTargets).includes(target)) refuse('请求格式错误！')
    if (!(toVideo ? videoEncodings : pictureEncodings).has(format)) refuse('不支持这种格式！')
    if (Math.min(width, height) < minSidePixels) refuse(`宽度和高度不能小于${minSidePixels}px！`)
    const isVideo = picture.Type === mediaKinds.video
    const { Width, Height } = isVideo ? await openVideo(mediaPath(context.folder, picture.Filename)) : picture
    if (width > Width || height > Height) refuse('目标尺寸不能大于原始尺寸！')

    async function encode(source: string, workFolder: string) {
      if (toVideo)
        return joinClips([{ video: await openVideo(source), filter: scaleTo(width, height) }], workFolder, {
          format,
          muted: !volume,
        })
      const still = isVideo ? await extractFrame(source, frames, workFolder) : source
      return encodePicture(still, format, { width, height }, size)
    }
    if (target === compressionTargets.file) await rewriteFile(context, picture, encode)
    else
      await runTool(context, picture, [toVideo ? mediaKinds.video : mediaKinds.picture], encode, ({ Type, Filename }) =>
        setThumbnail(context, id, Type, Filename),
      )
    return done()
  }

  /** Stores a copy of the file, which makes a thumbnail as every upload does, and keeps only that. */
  async function resetThumbnail(id: number) {
    const picture = editablePicture(context, id)
    async function copy(source: string, workFolder: string) {
      await copyFile(source, join(workFolder, 'copy'))
      return join(workFolder, 'copy')
    }
    await runTool(context, picture, [picture.Type], copy, ({ Type_0, Filename_0 }) =>
      setThumbnail(context, id, Type_0, Filename_0),
    )
    return done()
  }

  return {
    'pic/compresspicture': editsMedium(context, 'picture', ({ body }) => body.id, compress),
    'pic/compresspicture0': editsMedium(context, 'picture', ({ body }: Call<Keys<'id'>>) => body.id, resetThumbnail),
  }
}
