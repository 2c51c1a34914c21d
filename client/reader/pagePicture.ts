import { nextTick } from 'vue'
import { toJpeg } from '../core/files/image'
import { type Drawable, loadPicture, maxCanvasPixels } from '../ink/pictures'
import { snapshot } from '../play/snapshot'
import { finishDrawing, savehand } from './engine/drawings'
import { reading } from './engine/reading'
import type { ReaderState } from './engine/state'

/** A video that has no frame after this time is left blank. */
const videoTimeoutMs = 5000

function firstFrame(video: HTMLVideoElement) {
  if (video.readyState >= video.HAVE_CURRENT_DATA || video.error) return undefined
  return new Promise((resolve) => {
    for (const type of ['loadeddata', 'error']) video.addEventListener(type, resolve, { once: true })
    setTimeout(resolve, videoTimeoutMs)
  })
}

/** Returns the page that a pane shows as a JPEG picture, with its drawing. `view` is the root element of `ShowLesson9`. */
export async function pagePicture(view: Element, state: ReaderState, options: { scale: number; withOverlay?: boolean }) {
  finishDrawing()
  await Promise.all([savehand(), nextTick()])
  await Promise.allSettled([
    ...Array.from(view.querySelectorAll('img'), (image) => image.decode()),
    ...Array.from(view.querySelectorAll('video'), firstFrame),
  ])
  await document.fonts.ready
  const sheet = view.querySelector<HTMLElement>('.page-sheet')!
  const scale = Math.min(options.scale, Math.sqrt(maxCanvasPixels / (sheet.offsetWidth * sheet.offsetHeight)))
  const canvas = await snapshot(sheet, { scale })
  const { width, height } = canvas
  const context = canvas.getContext('2d')!
  context.resetTransform()

  // The drawing comes from its bitmap, which is sharper than the screen.
  const drawing = reading.handpic[state.runItem!.ID]
  const picture = drawing && (await loadPicture(drawing).catch(() => Promise.reject(new Error('笔迹图片加载失败'))))
  const drawAsWide = (ink: Drawable | HTMLCanvasElement) => context.drawImage(ink, 0, 0, width, (width * ink.height) / ink.width)
  if (picture) drawAsWide(picture)
  const ink = options.withOverlay && view.querySelector<HTMLElement>('.page-ink:has(> .overlay-box)')
  if (ink) drawAsWide(await snapshot(ink, { scale, exclude: ['.page-ink > :not(.overlay-box)', '.overlay-box > i'] }))

  // A fixed background belongs to the pane and lies behind the page. It repeats where the page is higher, as if scrolled.
  context.globalCompositeOperation = 'destination-over'
  const background = view.querySelector<HTMLElement>(':scope > .page-background')
  if (background) {
    const [paneWidth, paneHeight] = [background.offsetWidth * scale, background.offsetHeight * scale]
    const left = (width - paneWidth) / 2
    const backdrop = await snapshot(background, { scale: Math.min(scale, 2) })
    for (let top = 0; top < height; top += paneHeight) context.drawImage(backdrop, left, top, paneWidth, paneHeight)
  }
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)

  const file = await toJpeg(canvas, 1)
  if (!file) throw new Error('页面太大')
  return { file, width, height }
}
