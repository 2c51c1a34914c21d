import { toDataUrl } from './content'

const limit = 20 * 1024
const longestSide = 1200

/** A picture drawn anew at a fraction of its size. What was transparent is white. */
function draw(image: CanvasImageSource, width: number, height: number, scale: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const pen = canvas.getContext('2d', { willReadFrequently: true })!
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas
}

const encode = (canvas: HTMLCanvasElement, quality: number) =>
  new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality))

/** The best quality that fits, to within 0.05, if any from 0.1 on does. */
async function bestFit(canvas: HTMLCanvasElement): Promise<Blob | null> {
  let best = await encode(canvas, 0.1)
  if (!best || best.size > limit) return null
  for (let [low, high] = [0.1, 0.9]; high - low >= 0.05;) {
    const quality = (low + high) / 2
    const encoded = await encode(canvas, quality)
    if (encoded && encoded.size <= limit) [low, best] = [quality, encoded]
    else high = quality
  }
  return best
}

/** Smaller and smaller, until it fits or can hardly be seen. */
async function shrunk(canvas: HTMLCanvasElement): Promise<Blob | null> {
  const { width, height } = canvas
  let scale = 0.7
  let encoded = await encode(draw(canvas, width, height, scale), 0.7)
  while (encoded && encoded.size > limit && Math.min(width, height) * scale > 50)
    encoded = await encode(draw(canvas, width, height, (scale *= 0.8)), 0.7)
  return encoded
}

/** A small form of a picture, a JPEG of at most 20 KB. What is small enough, or can't be read, comes back as it is. */
export async function compressBase64To20KB(picture: string): Promise<string> {
  const bytes = ((picture.length - picture.indexOf(',') - 1) * 3) / 4
  if (!picture.startsWith('data:image/') || bytes <= limit) return picture
  try {
    const image = new Image()
    image.src = picture
    await image.decode()
    const { naturalWidth: width, naturalHeight: height } = image
    const canvas = draw(image, width, height, Math.min(1, longestSide / Math.max(width, height)))
    const small = (await bestFit(canvas)) ?? (await shrunk(canvas))
    return small ? await toDataUrl(small) : picture
  } catch (failure) {
    console.warn(failure)
    return picture
  }
}
