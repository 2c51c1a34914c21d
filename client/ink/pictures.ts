import { fetchFile, toBlob, toDataUrl } from '../core/files/content'
import { loadImage } from '../core/files/image'

export interface Size {
  width: number
  height: number
}

/** A decoded picture that a canvas can draw. */
export type Drawable = ImageBitmap | OffscreenCanvas | HTMLImageElement

/** Returns the context of a new transparent canvas. It is kept in main memory, since its pixels will be read. */
export function createContext({ width, height }: Size) {
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)))
  return canvas.getContext('2d', { willReadFrequently: true })!
}

/** Loads and decodes a picture off the main thread. Only an image element can show SVG, and it runs no scripts. */
export async function loadPicture(source: string | Blob): Promise<Drawable> {
  const content = await (typeof source === 'string' && !source.startsWith('data:') ? fetchFile(source) : toBlob(source))
  if (!content.type.startsWith('image/svg')) return createImageBitmap(content)
  return loadImage(await toDataUrl(content))
}
