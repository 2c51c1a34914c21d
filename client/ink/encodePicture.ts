import { indexedPng } from './indexedPng'
import { createContext, type Origin } from './pictures'

export interface Encoding {
  /** It becomes a PNG, however large that is. */
  isLossless?: boolean
  maxBytes?: number
  origin?: Origin
}

/** The loss of the first is hardly seen. Below the last, a picture with fewer pixels looks better. */
const qualities = [0.92, 0.85, 0.75, 0.65, 0.5] as const
const qualityOfSmaller = 0.75
/** As a PNG, a photo is so many times as large as with the best quality. A drawing or a text is not. */
const photoRatio = 2.5

/**
 * Returns a picture as a file. A photo stays one of about the size that its file had, and everything else becomes a PNG. What is
 * larger than `maxBytes` loses quality, and then pixels.
 */
export async function encodePicture(context: OffscreenCanvasRenderingContext2D, encoding: Encoding): Promise<Blob> {
  const { isLossless, maxBytes = Infinity, origin } = encoding
  const { canvas } = context
  if (isLossless) return canvas.convertToBlob()

  const pixels = new Uint32Array(context.getImageData(0, 0, canvas.width, canvas.height).data.buffer)
  const isOpaque = pixels.every((pixel) => pixel >>> 24 === 255)
  const type = isOpaque ? 'image/jpeg' : 'image/webp'
  const compress = (quality: number, { canvas } = context) => canvas.convertToBlob({ type, quality })
  const bytesBefore = origin ? origin.bytesPerPixel * pixels.length : 0
  if (!origin?.isPhoto) {
    const png = (await indexedPng(pixels, canvas.width)) ?? (await canvas.convertToBlob())
    // A photo that was saved with 256 colours has more after the first stroke, and would be several times larger.
    const isPhoto = isOpaque && png.size > 2 * bytesBefore && png.size > photoRatio * (await compress(qualities[0])).size
    if (!isPhoto && png.size <= maxBytes) return png
  }

  const usualBytes = origin?.isPhoto ? 1.2 * bytesBefore : Infinity
  let file: Blob
  for (const quality of qualities) {
    file = await compress(quality)
    // Safari makes a PNG where it is asked for a WebP.
    if (file.size <= Math.min(usualBytes, maxBytes) || file.type !== type) break
  }
  for (let scale = 0.8; file!.size > maxBytes; scale *= 0.8) {
    const smaller = createContext({ width: canvas.width * scale, height: canvas.height * scale })
    smaller.imageSmoothingQuality = 'high'
    smaller.drawImage(canvas, 0, 0, smaller.canvas.width, smaller.canvas.height)
    file = await compress(qualityOfSmaller, smaller)
  }
  return file!
}
