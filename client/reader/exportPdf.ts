import { elementsOf } from '../../records/item'
import { mediaKinds } from '../../records/media'
import { common } from '../core/common'
import { randfilename } from '../core/files/randfilename'
import { runWorker } from '../core/files/worker'
import { maxCanvasPixels } from '../ink/pictures'
import type { Reader } from './engine/reader'
import { reading } from './engine/reading'
import { openedRecord } from './engine/results'
import type { EncodedPicture, EncodingTask } from './jpegWorker'
// The worker is inlined, so that a network that fails meanwhile doesn't end the export.
// oxlint-disable-next-line import/default -- Vite makes this export
import JpegWorker from './jpegWorker?worker&inline'
import { pagePicture } from './pagePicture'
import { pdfOfPictures, type PrintedPage } from './pdfOfPictures'

/** A mail takes a file of this size. */
const maxBytes = 24e6
const dotsPerMm = 300 / 25.4

/** So many pages are loaded ahead: enough to use every connection of a slow network, and few enough for a small cache. */
const pagesAhead = 6
/** Starts to load the pictures of a page. They stay in memory, not decoded, as long as these images are kept. */
function loadPictures(page: number) {
  const item = reading.lesson!.itemvs![page - 1]!
  return [item, ...elementsOf(item)]
    .filter(({ Pictype, Picfilename }) => Pictype === mediaKinds.picture && Picfilename)
    .map(({ Picfilename }) => Object.assign(new Image(), { crossOrigin: 'anonymous', src: randfilename(Picfilename) }))
}

/** Returns a page's picture with a line of text above it. */
function withLabel(page: HTMLCanvasElement, label: string) {
  const letter = page.width / 45
  const top = 2 * letter
  const scale = Math.min(1, Math.sqrt(maxCanvasPixels / (page.width * (page.height + top))))
  const sheet = new OffscreenCanvas(page.width * scale, (page.height + top) * scale)
  const context = sheet.getContext('2d')!
  context.scale(scale, scale)
  context.fillStyle = '#fff'
  context.fillRect(0, 0, page.width, page.height + top)
  context.drawImage(page, 0, top)
  context.fillStyle = '#000'
  context.font = `${letter}px ${getComputedStyle(document.body).fontFamily}`
  context.textBaseline = 'middle'
  context.fillText(label, letter, top / 2, page.width - 2 * letter)
  return sheet
}

interface PdfExport {
  pdf: Blob
  /** the pages on which pictures are missing */
  incomplete: number[]
}

/**
 * Returns a PDF of these pages in the lesson's order, or undefined if it is ended or the reader is left meanwhile. The pane shows
 * each in turn, and then its own page again. `onPage` hears how many pages are done.
 */
export async function exportPdf(
  view: HTMLElement,
  { state, turnTo, handleCurrentChange }: Reader,
  pages: readonly number[],
  { signal, onPage }: { signal: AbortSignal; onPage(done: number): void },
): Promise<PdfExport | undefined> {
  const pageBefore = state.currentPage
  const ended = new Promise<undefined>((resolve) => signal.addEventListener('abort', () => resolve(undefined)))
  const printed: PrintedPage[] = []
  const incomplete: number[] = []
  const width = common.pagesizew || 210
  let bytes = 0
  let encoding = 0
  /** Adds a page to the file. */
  async function add(picture: ImageBitmap) {
    const height = (width * picture.height) / picture.width
    const share = (maxBytes - bytes) / (pages.length - printed.length)
    // The pages of a lesson are much alike, so a page seldom needs a much better encoding than the one before.
    const task: EncodingTask = { picture, maxBytes: share, from: Math.max(0, encoding - 1) }
    const { jpeg, pixels, ...taken } = await runWorker<EncodedPicture>(new JpegWorker(), task, [picture])
    bytes += jpeg.size
    encoding = taken.encoding
    printed.push({ jpeg, pixels, width, height })
    onPage(printed.length)
  }
  /** A page is encoded while the next one is drawn. */
  let adding = Promise.resolve()
  // The browser would decode each photo for the screen too.
  view.style.opacity = '0'
  try {
    const inOrder = pages.toSorted((a, b) => a - b)
    const ahead = new Map<number, HTMLImageElement[]>()
    for (const [index, page] of inOrder.entries()) {
      ahead.delete(inOrder[index - 1]!)
      for (const next of inOrder.slice(index, index + pagesAhead)) if (!ahead.has(next)) ahead.set(next, loadPictures(next))
      // The page stays silent, or the marks of its reading would be printed.
      turnTo(page)
      const drawn = await Promise.race([Promise.all([pagePicture(view, state, { width: width * dotsPerMm }), adding]), ended])
      if (!drawn) return undefined
      const [{ canvas, isComplete }] = drawn
      if (!isComplete) incomplete.push(page)
      const picture = await createImageBitmap(openedRecord.value ? withLabel(canvas, openedRecord.value.label) : canvas)
      if (signal.aborted || !view.isConnected) return undefined
      // Safari frees a canvas late, unless it is empty.
      canvas.width = 0
      adding = add(picture)
    }
    await Promise.race([adding, ended])
    if (signal.aborted) return undefined
  } finally {
    view.style.opacity = ''
    if (view.isConnected) handleCurrentChange(pageBefore)
  }
  return { pdf: pdfOfPictures(printed), incomplete }
}
