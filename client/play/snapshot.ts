import type { SnapdomPlugin } from '@zumer/snapdom'
import { download, toDataUrl } from '../core/files/content'
import { loadCode } from '../core/loadCode'
import { maxCanvasPixels } from '../ink/pictures'
import type { Box } from '../kit/box'

interface SnapshotOptions {
  /** pixels of the picture for one CSS pixel, fewer where a tablet would refuse the canvas */
  scale: number
  /** The part to keep, in CSS pixels from the element's top left corner; by default all of it. A turned part is set upright. */
  region?: Box
  /** selectors of what is left out */
  exclude?: string[]
}

interface Snapshot {
  canvas: HTMLCanvasElement
  /** false if a picture or video on it has not arrived */
  isComplete: boolean
}

/** What to say of a snapshot that is not complete. */
export const picturesMissing = '有图片没有加载出来，请检查网络后再试一次！'

/** After this time a picture is asked for anew, and a video is left blank. */
const patienceMs = 20_000
const transparent = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='

const oneOf = (target: HTMLElement, ...types: string[]) =>
  new Promise<unknown>((resolve) => {
    for (const type of types) target.addEventListener(type, resolve, { once: true })
    setTimeout(resolve, patienceMs)
  })

async function hasFrame(video: HTMLVideoElement) {
  if (video.readyState < video.HAVE_CURRENT_DATA && !video.error) await oneOf(video, 'loadeddata', 'error')
  return video.readyState >= video.HAVE_CURRENT_DATA
}

/** Returns a picture as a data URL. A photo gets no more pixels than are needed, since each costs time and memory again. */
async function embed(image: HTMLImageElement, scale: number): Promise<string> {
  // Once the browser has the file, asking for it costs nothing.
  if (!image.complete) await oneOf(image, 'load', 'error')
  const file = await download(image.src)
  const { naturalWidth, naturalHeight, offsetWidth, offsetHeight } = image
  const needed = scale * Math.max(offsetWidth / naturalWidth, offsetHeight / naturalHeight)
  if (file.type !== 'image/jpeg' || !(needed < 1)) return toDataUrl(file)
  const photo = await createImageBitmap(file)
  const canvas = new OffscreenCanvas(Math.ceil(photo.width * needed), Math.ceil(photo.height * needed))
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.drawImage(photo, 0, 0, canvas.width, canvas.height)
  photo.close()
  return toDataUrl(await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 }))
}

/** Waits for everything that an element shows. Returns its pictures as data URLs by their locations, and whether all are there. */
async function picturesOf(element: HTMLElement, scale: number) {
  const largest = new Map<string, HTMLImageElement>()
  for (const image of element.querySelectorAll('img'))
    if (image.src && !((largest.get(image.src)?.offsetWidth ?? -1) >= image.offsetWidth)) largest.set(image.src, image)
  const pictures = new Map<string, string>()
  let isComplete = true
  const missing = () => void (isComplete = false)
  // One after another, so that a tablet never holds several decoded photos.
  for (const [location, image] of largest) await embed(image, scale).then((picture) => pictures.set(location, picture), missing)
  // The renderer takes these from the browser's cache, but waits only three seconds for them.
  for (const { style } of element.querySelectorAll<HTMLElement>('[style*="background-image"]'))
    await download(style.backgroundImage.slice(5, -2)).catch(missing)
  const frames = await Promise.all(Array.from(element.querySelectorAll('video'), hasFrame))
  await document.fonts.ready
  return { pictures, isComplete: isComplete && frames.every(Boolean) }
}

/** Safari draws an element before its large pictures are decoded, unless they say that they are needed at once. */
const embedding = (pictures: Map<string, string>): SnapdomPlugin => ({
  name: 'embed-pictures',
  afterClone({ clone }) {
    // The language decides which Chinese face stands in for one that the device lacks.
    clone?.setAttribute('lang', document.documentElement.lang)
    clone?.querySelectorAll('img').forEach((image) => {
      image.decoding = 'sync'
      if (!image.src.startsWith('data:') || pictures.has(image.src)) image.src = pictures.get(image.src) ?? transparent
    })
  },
})

/**
 * Returns a picture of an element as it is drawn, with videos as their current frame, once all its pictures have arrived. The
 * renderer loads on first use.
 */
export async function snapshot(element: HTMLElement, { scale, region, exclude = [] }: SnapshotOptions): Promise<Snapshot> {
  const { snapdom } = await loadCode(() => import('@zumer/snapdom'))
  const fitted = Math.min(scale, Math.sqrt(maxCanvasPixels / (element.offsetWidth * element.offsetHeight)))
  const { pictures, isComplete } = await picturesOf(element, fitted)
  const options = { exclude: ['.film-sound', ...exclude], embedFonts: true, plugins: [embedding(pictures)] }
  const whole = await snapdom.toCanvas(element, { scale: fitted, dpr: 1, ...options })
  if (!region) return { canvas: whole, isComplete }
  const [width, height] = [region.width, region.height].map((side) => Math.max(1, Math.round(side * fitted)))
  const part = Object.assign(document.createElement('canvas'), { width, height })
  const context = part.getContext('2d')!
  context.translate(part.width / 2, part.height / 2)
  context.rotate((-(region.angle ?? 0) * Math.PI) / 180)
  context.drawImage(whole, -region.left * fitted - part.width / 2, -region.top * fitted - part.height / 2)
  return { canvas: part, isComplete }
}
