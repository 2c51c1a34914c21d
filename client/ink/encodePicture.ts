import { createContext } from './pictures'

export interface Encoding {
  /** It becomes a PNG, however large that is. */
  isLossless?: boolean
  /** It was made from a photo, of which each pixel took so many bytes, and stays one of about that size. */
  photoBytes?: number
  maxBytes?: number
}

/** The loss of the first is hardly seen. Below the last, a picture with fewer pixels looks better. */
const qualities = [0.92, 0.85, 0.75, 0.65, 0.5] as const
const qualityOfSmaller = 0.75

/** Returns a picture as a PNG. A photo is compressed, and so is what is larger than `maxBytes`, which may also lose pixels. */
export async function encodePicture(context: OffscreenCanvasRenderingContext2D, encoding: Encoding): Promise<Blob> {
  const { isLossless, photoBytes, maxBytes = Infinity } = encoding
  const { canvas } = context
  if (isLossless || !photoBytes) {
    const png = await canvas.convertToBlob()
    if (isLossless || png.size <= maxBytes) return png
  }

  const pixels = new Uint32Array(context.getImageData(0, 0, canvas.width, canvas.height).data.buffer)
  const type = pixels.every((pixel) => pixel >>> 24 === 255) ? 'image/jpeg' : 'image/webp'
  const compress = (quality: number, { canvas } = context) => canvas.convertToBlob({ type, quality })
  const usualBytes = photoBytes ? 1.2 * photoBytes * pixels.length : Infinity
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
