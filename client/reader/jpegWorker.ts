import type { PrintedPage } from './pdfOfPictures'

/** The best encoding whose file is small enough is taken. A photo with fewer pixels looks better than one with many poor ones. */
const encodings = [
  { scale: 1, quality: 0.9 },
  { scale: 1, quality: 0.75 },
  { scale: 1, quality: 0.6 },
  { scale: 2 / 3, quality: 0.75 },
  { scale: 2 / 3, quality: 0.5 },
]

export interface EncodingTask {
  picture: ImageBitmap
  maxBytes: number
}
export type EncodedPicture = Pick<PrintedPage, 'jpeg' | 'pixels'>

function scaled(picture: ImageBitmap, scale: number) {
  const [width, height] = [picture.width, picture.height].map((side) => Math.max(1, Math.round(side * scale)))
  const canvas = new OffscreenCanvas(width!, height!)
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas
}

/** Returns a page as a JPEG file of at most `maxBytes`, if any encoding makes it so small. */
async function encode({ picture, maxBytes }: EncodingTask): Promise<EncodedPicture> {
  let canvas = scaled(picture, 1)
  let jpeg: Blob | undefined
  for (const { scale, quality } of encodings) {
    if (scale < 1 && canvas.width === picture.width) canvas = scaled(picture, scale)
    jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality })
    if (jpeg.size <= maxBytes) break
  }
  return { jpeg: jpeg!, pixels: { width: canvas.width, height: canvas.height } }
}

// `reportError` turns a rejection into the worker's error event, which the page listens to.
addEventListener('message', ({ data }: MessageEvent<EncodingTask>) => encode(data).then(postMessage).catch(reportError))
