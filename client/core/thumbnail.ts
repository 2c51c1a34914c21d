import { toDataUrl } from './files'

const limit = 20 * 1024
const longestSide = 1200

/** A picture as JPEG, at a fraction of its size. What was transparent is white. */
function encode(image: HTMLImageElement, scale: number, quality: number): Promise<Blob | null> {
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(image.naturalWidth * scale)
  canvas.height = Math.round(image.naturalHeight * scale)
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.drawImage(image, 0, 0, canvas.width, canvas.height)
  return new Promise((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality))
}

/** The best quality that fits, to within 0.05, if any from 0.1 on does. */
async function bestFit(image: HTMLImageElement, scale: number): Promise<Blob | null> {
  let [low, high, best] = [0.1, 0.9, null as Blob | null]
  for (let tries = 0; tries < 8 && !(best && high - low < 0.05); tries++) {
    const quality = (low + high) / 2
    const encoded = await encode(image, scale, quality)
    if (encoded && encoded.size <= limit) [low, best] = [quality, encoded]
    else high = quality
  }
  return best
}

/** Smaller and smaller, until it fits or can hardly be seen. */
async function shrunk(image: HTMLImageElement, scale: number): Promise<Blob | null> {
  const shortest = Math.min(image.naturalWidth, image.naturalHeight)
  let smaller = scale * 0.7
  let encoded = await encode(image, smaller, 0.7)
  while (encoded && encoded.size > limit && shortest * smaller > 50) encoded = await encode(image, (smaller *= 0.8), 0.7)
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
    const scale = Math.min(1, longestSide / Math.max(image.naturalWidth, image.naturalHeight))
    const small = (await bestFit(image, scale)) ?? (await shrunk(image, scale))
    return small ? await toDataUrl(small) : picture
  } catch (failure) {
    console.warn(failure)
    return picture
  }
}
