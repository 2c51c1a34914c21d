import { toDataUrl } from './content'
import { loadImage, toJpeg } from './image'

const maxBytes = 20 * 1024
const maxSidePixels = 1200

/** Draws a scaled copy of a picture on a white background. */
function drawScaled(image: CanvasImageSource, width: number, height: number, scale: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas
}

/** Returns the JPEG of the highest quality (to within 0.05) that fits `maxBytes`, or null if even 0.1 is too large. */
async function bestFit(canvas: HTMLCanvasElement): Promise<Blob | null> {
  let best = await toJpeg(canvas, 0.1)
  if (!best || best.size > maxBytes) return null
  for (let [low, high] = [0.1, 0.9]; high - low >= 0.05;) {
    const quality = (low + high) / 2
    const encoded = await toJpeg(canvas, quality)
    if (encoded && encoded.size <= maxBytes) [low, best] = [quality, encoded]
    else high = quality
  }
  return best
}

/** Scales the picture down until it fits `maxBytes` or its shorter side is about 50 pixels. */
async function shrinkToFit(canvas: HTMLCanvasElement): Promise<Blob | null> {
  const { width, height } = canvas
  let scale = 0.7
  let encoded = await toJpeg(drawScaled(canvas, width, height, scale), 0.7)
  while (encoded && encoded.size > maxBytes && Math.min(width, height) * scale > 50)
    encoded = await toJpeg(drawScaled(canvas, width, height, (scale *= 0.8)), 0.7)
  return encoded
}

/** Returns a thumbnail: a JPEG of at most 20 KB. A picture that is small enough or unreadable is returned unchanged. */
export async function compressBase64To20KB(picture: string): Promise<string> {
  const bytes = ((picture.length - picture.indexOf(',') - 1) * 3) / 4
  if (!picture.startsWith('data:image/') || bytes <= maxBytes) return picture
  try {
    const image = await loadImage(picture)
    const { naturalWidth: width, naturalHeight: height } = image
    const canvas = drawScaled(image, width, height, Math.min(1, maxSidePixels / Math.max(width, height)))
    const thumbnail = (await bestFit(canvas)) ?? (await shrinkToFit(canvas))
    return thumbnail ? await toDataUrl(thumbnail) : picture
  } catch (failure) {
    console.warn(failure)
    return picture
  }
}
