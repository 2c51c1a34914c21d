import { nextTick } from 'vue'
import { Explained } from '../core/Explained'
import { type Drawable, loadPicture } from '../ink/pictures'
import { snapshot } from '../play/snapshot'
import { finishDrawing, savehand } from './engine/drawings'
import { reading } from './engine/reading'
import type { ReaderState } from './engine/state'

interface PagePictureOptions {
  /** The picture's width in pixels, fewer for a page so high that a tablet would refuse the canvas. By default it is as sharp as the screen. */
  width?: number
  withOverlay?: boolean
}

/**
 * Returns the page that a pane shows with its drawing, once all its pictures have arrived, and whether they have. `view` is the
 * root element of `ShowLesson9`.
 */
export async function pagePicture(view: Element, state: ReaderState, options: PagePictureOptions) {
  // The lesson may be left meanwhile.
  const { ID } = state.runItem!
  finishDrawing()
  await Promise.all([savehand(), nextTick()])
  const sheet = view.querySelector<HTMLElement>('.page-sheet')!
  const wanted = options.width ?? Math.max(sheet.offsetWidth, sheet.getBoundingClientRect().width) * devicePixelRatio
  const { canvas, ...page } = await snapshot(sheet, { scale: wanted / sheet.offsetWidth })
  let { isComplete } = page
  const { width, height } = canvas
  const scale = width / sheet.offsetWidth
  const context = canvas.getContext('2d')!
  context.resetTransform()

  // The drawing comes from its bitmap, which is sharper than the screen.
  const drawing = reading.handpic[ID]
  const picture = drawing && (await loadPicture(drawing).catch(() => Promise.reject(new Explained('笔迹图片加载失败'))))
  const drawAsWide = (ink: Drawable | HTMLCanvasElement) => context.drawImage(ink, 0, 0, width, (width * ink.height) / ink.width)
  if (picture) drawAsWide(picture)
  const ink = options.withOverlay && view.querySelector<HTMLElement>('.page-ink:has(> .overlay-box)')
  if (ink) drawAsWide((await snapshot(ink, { scale, exclude: ['.page-ink > :not(.overlay-box)', '.overlay-box > i'] })).canvas)

  // A fixed background belongs to the pane and lies behind the page. It repeats where the page is higher, as if scrolled.
  context.globalCompositeOperation = 'destination-over'
  const background = view.querySelector<HTMLElement>('.scroller > .page-background')
  if (background) {
    // It is as large as in the window, with the user's zoom.
    const shownScale = width / sheet.getBoundingClientRect().width
    const [paneWidth, paneHeight] = [background.offsetWidth * shownScale, background.offsetHeight * shownScale]
    const left = (width - paneWidth) / 2
    const backdrop = await snapshot(background, { scale: shownScale })
    isComplete &&= backdrop.isComplete
    for (let top = 0; top < height; top += paneHeight) context.drawImage(backdrop.canvas, left, top, paneWidth, paneHeight)
  }
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
  return { canvas, isComplete }
}
