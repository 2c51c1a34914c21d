/*
 * Draws each bitmap posted to this worker on a canvas and posts it back as a PNG data URL.
 */
import { toDataUrl } from '../core/files/content'
import { createContext } from './pictures'

/** Encodes a picture as a PNG data URL. */
async function encode(picture: ImageBitmap) {
  const context = createContext(picture)
  context.drawImage(picture, 0, 0)
  // The canvas holds the pixels by now, so the bitmap's memory is freed before the slow encoding.
  picture.close()
  postMessage(await toDataUrl(await context.canvas.convertToBlob()))
}

addEventListener('message', ({ data }: MessageEvent<ImageBitmap>) => encode(data).catch(reportError))
