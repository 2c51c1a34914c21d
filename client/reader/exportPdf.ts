import { common } from '../core/common'
import { runWorker } from '../core/files/worker'
import type { Reader } from './engine/reader'
import type { EncodedPicture, EncodingTask } from './jpegWorker'
import { pagePicture } from './pagePicture'
import { pdfOfPictures, type PrintedPage } from './pdfOfPictures'

/** A mail takes a file of this size. */
const maxBytes = 24e6
const dotsPerMm = 300 / 25.4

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
  /** Adds a page to the file. */
  async function add(picture: ImageBitmap) {
    const height = (width * picture.height) / picture.width
    const task: EncodingTask = { picture, maxBytes: (maxBytes - bytes) / (pages.length - printed.length) }
    const worker = new Worker(new URL('./jpegWorker.ts', import.meta.url), { type: 'module' })
    const encoded = await runWorker<EncodedPicture>(worker, task, [picture])
    bytes += encoded.jpeg.size
    printed.push({ ...encoded, width, height })
    onPage(printed.length)
  }
  /** A page is encoded while the next one is drawn. */
  let adding = Promise.resolve()
  // The browser would decode each photo for the screen too.
  view.style.opacity = '0'
  try {
    for (const page of pages.toSorted((a, b) => a - b)) {
      // The page stays silent, or the marks of its reading would be printed.
      turnTo(page)
      const drawn = await Promise.race([Promise.all([pagePicture(view, state, { width: width * dotsPerMm }), adding]), ended])
      if (!drawn || signal.aborted || !view.isConnected) return undefined
      const [{ canvas, isComplete }] = drawn
      if (!isComplete) incomplete.push(page)
      const picture = await createImageBitmap(canvas)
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
