import { common } from '../core/common'
import { toJpeg } from '../core/files/image'
import type { Reader } from './engine/reader'
import { pagePicture } from './pagePicture'
import { pdfOfPictures, type PrintedPage } from './pdfOfPictures'

/** A mail takes a file of this size. */
const maxBytes = 24e6
const dotsPerMm = 300 / 25.4
/** The best encoding whose file is small enough is taken. A photo with fewer pixels looks better than one with many poor ones. */
const encodings = [
  { scale: 1, quality: 0.9 },
  { scale: 1, quality: 0.75 },
  { scale: 2 / 3, quality: 0.75 },
  { scale: 2 / 3, quality: 0.5 },
]

function scaled(canvas: HTMLCanvasElement, scale: number) {
  if (scale === 1) return canvas
  const [width, height] = [canvas.width, canvas.height].map((side) => Math.max(1, Math.round(side * scale)))
  const smaller = Object.assign(document.createElement('canvas'), { width, height })
  const context = smaller.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.drawImage(canvas, 0, 0, smaller.width, smaller.height)
  return smaller
}

/** Returns a page as a JPEG file of at most `share` bytes, if any encoding makes it so small. */
async function encode(canvas: HTMLCanvasElement, share: number): Promise<Pick<PrintedPage, 'jpeg' | 'pixels'>> {
  let [jpeg, pixels]: [Blob | null, HTMLCanvasElement] = [null, canvas]
  for (const { scale, quality } of encodings) {
    pixels = scaled(canvas, scale)
    jpeg = await toJpeg(pixels, quality)
    if (!jpeg) throw new Error('页面太大')
    if (jpeg.size <= share) break
  }
  return { jpeg: jpeg!, pixels: { width: pixels.width, height: pixels.height } }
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
  view: Element,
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
  try {
    for (const page of pages.toSorted((a, b) => a - b)) {
      // The page stays silent, or the marks of its reading would be printed.
      turnTo(page)
      const picture = await Promise.race([pagePicture(view, state, { width: width * dotsPerMm }), ended])
      if (!picture || signal.aborted || !view.isConnected) return undefined
      const { canvas, isComplete } = picture
      if (!isComplete) incomplete.push(page)
      const encoded = await encode(canvas, (maxBytes - bytes) / (pages.length - printed.length))
      bytes += encoded.jpeg.size
      printed.push({ ...encoded, width, height: (width * canvas.height) / canvas.width })
      // Safari frees a canvas late, unless it is empty.
      canvas.width = 0
      onPage(printed.length)
    }
  } finally {
    if (view.isConnected) handleCurrentChange(pageBefore)
  }
  return { pdf: pdfOfPictures(printed), incomplete }
}
