import sharp from 'sharp'
import { refuse } from '../../http/endpoint'
import type { TextJob } from '../recogniseText'
import { serveJobs } from '../workerProcess'
import { readHandwriting } from './handwriting'
import { readPrint } from './print'

/** Larger pictures are refused, and those with a longer side than `maxSide` pixels are scaled down. */
const [maxPixels, maxSide] = [50e6, 2400]

serveJobs(async ({ picture, expected }: TextJob) => {
  const { data, info } = await sharp(picture, { limitInputPixels: maxPixels })
    .resize(maxSide, maxSide, { fit: 'inside', withoutEnlargement: true })
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
    .catch(() => refuse('图片无法读取！'))
  const opacity = await sharp(data, { raw: info }).extractChannel('alpha').raw().toBuffer()
  // A pen pad's picture is mostly transparent, and its opacity is the ink, whatever the pen's colour.
  const isFromPad = opacity.reduce((sum, value) => sum + value, 0) < 128 * opacity.length
  return isFromPad ? readHandwriting(opacity, info.width, info.height, expected) : readPrint(sharp(data, { raw: info }))
})
