import type { SnapdomPlugin } from '@zumer/snapdom'
import { download, toDataUrl } from '../core/files/content'
import { loadCode } from '../core/loadCode'
import { type Drawable, loadPicture, maxCanvasPixels, type Size } from '../ink/pictures'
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
  if (file.type === 'image/svg+xml' && needed < Infinity) {
    // Firefox draws a drawing inside another one only the second time.
    const canvas = new OffscreenCanvas(Math.ceil(naturalWidth * needed), Math.ceil(naturalHeight * needed))
    canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
    return toDataUrl(await canvas.convertToBlob())
  }
  if (file.type !== 'image/jpeg' || !(needed < 1)) return toDataUrl(file)
  const photo = await createImageBitmap(file)
  const canvas = new OffscreenCanvas(Math.ceil(photo.width * needed), Math.ceil(photo.height * needed))
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.drawImage(photo, 0, 0, canvas.width, canvas.height)
  photo.close()
  return toDataUrl(await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 }))
}

/** A picture without effects, or a plain colour. */
function isPlain(frame: HTMLElement) {
  const { backgroundImage, borderTopWidth, maskImage } = getComputedStyle(frame)
  const onlyPictures = Array.from(frame.children).every((child) => child.matches('img'))
  return onlyPictures && backgroundImage === 'none' && parseFloat(borderTopWidth) === 0 && maskImage === 'none'
}

/**
 * Returns the frames of a page's pictures that lie behind everything else, from back to front. They are drawn straight onto the
 * canvas: the renderer would turn each photo into text and decode it again.
 */
function framesAtBack(element: HTMLElement): HTMLElement[] {
  if (element.matches('.page-background')) return [element].filter(isPlain)
  const children = Array.from(element.children, (child) => ({ child, style: getComputedStyle(child) }))
    .filter(({ style }) => style.display !== 'none')
    .toSorted((a, b) => (Number(a.style.zIndex) || 0) - (Number(b.style.zIndex) || 0))
  const frames: HTMLElement[] = []
  for (const { child } of children) {
    const frame = child.matches('.page-background') ? child : child.querySelector(':scope > .element-media')
    if (!(frame instanceof HTMLElement) || !isPlain(frame)) break
    frames.push(frame)
    // The picture's own text lies over it.
    if (frame.nextElementSibling && frame !== child) break
  }
  return frames
}

/** Returns the file of an image element, in one piece from the cache if the browser has it. */
async function fileOf(image: HTMLImageElement): Promise<Blob> {
  if (!image.complete) await oneOf(image, 'load', 'error')
  const cached = async () => (await fetch(image.src, { signal: AbortSignal.timeout(patienceMs) })).blob()
  return image.naturalWidth ? cached().catch(() => download(image.src)) : download(image.src)
}

/** Draws a frame of an element, with its colour and its picture, behind what a canvas already shows of the element. */
function drawBehind(
  canvas: HTMLCanvasElement,
  element: HTMLElement,
  frame: HTMLElement,
  picture: Drawable | undefined,
  scale: number,
) {
  const context = canvas.getContext('2d')!
  context.save()
  context.setTransform(scale, 0, 0, scale, 0, 0)
  let [width, height] = [canvas.width / scale, canvas.height / scale]
  for (const box of [frame.parentElement!, frame].filter((box) => box !== element && element.contains(box))) {
    const style = getComputedStyle(box)
    ;[width, height] = [parseFloat(style.width), parseFloat(style.height)]
    context.translate(parseFloat(style.left) + width / 2, parseFloat(style.top) + height / 2)
    context.rotate(((parseFloat(style.rotate) || 0) * Math.PI) / 180)
    context.translate(-width / 2, -height / 2)
  }
  context.globalCompositeOperation = 'destination-over'
  context.imageSmoothingQuality = 'high'
  if (picture) {
    const { objectFit, objectPosition } = getComputedStyle(frame.firstElementChild!)
    const [x = 0.5, y = 0.5] = objectPosition.split(' ').map((percent) => parseFloat(percent) / 100)
    const fit = Math.min(width / picture.width, height / picture.height)
    const [w, h] = objectFit === 'contain' ? [picture.width * fit, picture.height * fit] : [width, height]
    context.drawImage(picture, (width - w) * x, (height - h) * y, w, h)
  }
  context.fillStyle = getComputedStyle(frame).backgroundColor
  context.fillRect(0, 0, width, height)
  context.restore()
}

/** Waits for everything that an element shows. Returns its pictures as data URLs by their locations, and whether all are there. */
async function picturesOf(element: HTMLElement, scale: number, atBack: readonly HTMLElement[]) {
  const largest = new Map<string, HTMLImageElement>()
  for (const image of element.querySelectorAll('img'))
    if (
      image.src &&
      !atBack.includes(image.parentElement!) &&
      !((largest.get(image.src)?.offsetWidth ?? -1) >= image.offsetWidth)
    )
      largest.set(image.src, image)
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
  const atBack = framesAtBack(element)
  const { pictures, ...others } = await picturesOf(element, fitted, atBack)
  let { isComplete } = others
  const sizeOf = ({ width, height }: Size) => ({
    width: Math.max(1, Math.round(width * fitted)),
    height: Math.max(1, Math.round(height * fitted)),
  })
  const missing = () => void (isComplete = false)
  const files = await Promise.all(
    atBack.map((frame) => {
      const image = frame.querySelector('img')
      return image?.src ? fileOf(image).catch(missing) : undefined
    }),
  )
  const decode = async (index: number) => files[index] && loadPicture(files[index]).catch(missing)
  // The renderer keeps the page busy, so the first photo begins to be decoded before. A tablet never holds several of them.
  let decoding = decode(atBack.length - 1)
  // A mark or a star that has just appeared is still fading in.
  for (const animation of element.getAnimations({ subtree: true })) animation.finish()
  // The piece of a font that has the space says how high letters stand. The renderer embeds only pieces that a text needs.
  const space = document.createTextNode(' ')
  element.append(space)
  const canvas = atBack.includes(element)
    ? Object.assign(document.createElement('canvas'), sizeOf({ width: element.offsetWidth, height: element.offsetHeight }))
    : await snapdom.toCanvas(element, {
        scale: fitted,
        dpr: 1,
        exclude: ['.film-sound', '.hand-face > .blank', ...exclude],
        filter: (node) => !(atBack as Element[]).includes(node),
        filterMode: 'remove',
        embedFonts: true,
        plugins: [embedding(pictures)],
      })
  space.remove()
  for (let index = atBack.length - 1; index >= 0; index--) {
    const picture = await decoding
    drawBehind(canvas, element, atBack[index]!, picture ?? undefined, fitted)
    if (picture instanceof ImageBitmap) picture.close()
    decoding = decode(index - 1)
  }
  if (!region) return { canvas, isComplete }
  const part = Object.assign(document.createElement('canvas'), sizeOf(region))
  const context = part.getContext('2d')!
  context.translate(part.width / 2, part.height / 2)
  context.rotate((-(region.angle ?? 0) * Math.PI) / 180)
  context.drawImage(canvas, -region.left * fitted - part.width / 2, -region.top * fitted - part.height / 2)
  return { canvas: part, isComplete }
}
