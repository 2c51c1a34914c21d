import { fetchFile, toBlob, toDataUrl, UnreadableFile } from '../core/files/content'
import { loadImage } from '../core/files/image'

export interface Size {
  width: number
  height: number
}

/** A decoded picture that a canvas can draw. */
export type Drawable = ImageBitmap | OffscreenCanvas | HTMLImageElement

/** Tablets refuse a larger canvas. */
export const maxCanvasPixels = 16_000_000

/** Returns how many pixels a canvas of this size on screen has for each of the window's, fewer on an enlarged page. */
export const pixelRatio = ({ width, height }: Size) =>
  Math.min(Math.max(devicePixelRatio, 1), Math.sqrt(maxCanvasPixels / (width * height || 1)))

/** Returns the context of a new transparent canvas. It is kept in main memory, since its pixels will be read. */
export function createContext({ width, height }: Size) {
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)))
  return canvas.getContext('2d', { willReadFrequently: true })!
}

/** The photos, with the bytes that each of their pixels took as a JPEG. Newer formats take fewer, and set no measure. */
const photos = new WeakMap<object, number>()
export const photoBytesOf = (picture: object) => photos.get(picture)

/** Notes that a picture was made from a photo, whose file it replaces. */
export function followPhoto<Picture extends Drawable>(picture: Picture, photoBytes?: number) {
  if (photoBytes) photos.set(picture, photoBytes)
  return picture
}

/** Loads and decodes a picture off the main thread. Only an image element can show SVG, and it runs no scripts. */
export async function loadPicture(source: string | Blob): Promise<Drawable> {
  const content = await (typeof source === 'string' && !source.startsWith('data:') ? fetchFile(source) : toBlob(source))
  try {
    const isDrawing = content.type.startsWith('image/svg')
    const picture = await (isDrawing ? loadImage(await toDataUrl(content)) : createImageBitmap(content))
    if (content.type === 'image/jpeg') return followPhoto(picture, content.size / (picture.width * picture.height))
    return followPhoto(picture, /webp|avif/.test(content.type) ? Infinity : undefined)
  } catch (error) {
    throw new UnreadableFile(error)
  }
}

/**
 * Returns a picture's size, and its file or, if a side has more than `maxSide` pixels, a smaller copy on white. Of many photos only
 * one is decoded at a time: each takes 50 MB, which `close` gives back at once.
 */
export async function shrinkPicture(file: Blob, maxSide: number) {
  const picture = await loadPicture(file)
  const { width, height } = picture
  const scale = maxSide / Math.max(width, height)
  try {
    if (scale >= 1) return { width, height, copy: file }
    const context = createContext({ width: width * scale, height: height * scale })
    const { canvas } = context
    context.fillStyle = '#fff'
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.imageSmoothingQuality = 'high'
    context.drawImage(picture, 0, 0, canvas.width, canvas.height)
    return { width, height, copy: await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 }) }
  } finally {
    if (picture instanceof ImageBitmap) picture.close()
  }
}
