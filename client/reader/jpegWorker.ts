import type { PrintedPage } from './pdfOfPictures'

/** The best encoding whose file is small enough is taken. A photo with fewer pixels looks better than one with many poor ones. */
const encodings = [
  { scale: 1, quality: 0.9 },
  { scale: 1, quality: 0.8 },
  { scale: 1, quality: 0.7 },
  { scale: 1, quality: 0.6 },
  { scale: 2 / 3, quality: 0.75 },
  { scale: 2 / 3, quality: 0.5 },
]

export interface EncodingTask {
  picture: ImageBitmap
  maxBytes: number
  /** the first encoding to try */
  from: number
}
export interface EncodedPicture extends Pick<PrintedPage, 'jpeg' | 'pixels'> {
  /** the encoding that was taken */
  encoding: number
}

function scaled(picture: ImageBitmap, scale: number) {
  const [width, height] = [picture.width, picture.height].map((side) => Math.max(1, Math.round(side * scale)))
  const canvas = new OffscreenCanvas(width!, height!)
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas
}

/** Returns a page as a JPEG file of at most `maxBytes`, if any encoding makes it so small. */
async function encode({ picture, maxBytes, from }: EncodingTask): Promise<EncodedPicture> {
  for (let encoding = from, canvas = scaled(picture, encodings[from]!.scale); ; encoding++) {
    const { scale, quality } = encodings[encoding]!
    if (scale !== encodings[Math.max(from, encoding - 1)]!.scale) canvas = scaled(picture, scale)
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality })
    const pixels = { width: canvas.width, height: canvas.height }
    if (jpeg.size <= maxBytes || encoding === encodings.length - 1) return { jpeg, pixels, encoding }
  }
}

// `reportError` turns a rejection into the worker's error event, which the page listens to.
addEventListener('message', ({ data }: MessageEvent<EncodingTask>) => encode(data).then(postMessage).catch(reportError))
