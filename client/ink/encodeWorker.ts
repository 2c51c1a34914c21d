import { toDataUrl } from '../core/files/content'
import { createContext } from './pictures'

/** Encodes a picture as a PNG data URL, and hands the picture back with it. */
async function encode(picture: ImageBitmap) {
  const context = createContext(picture)
  context.drawImage(picture, 0, 0)
  postMessage({ picture, url: await toDataUrl(await context.canvas.convertToBlob()) }, { transfer: [picture] })
}

addEventListener('message', ({ data }: MessageEvent<ImageBitmap>) => encode(data).catch(reportError))
