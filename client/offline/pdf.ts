// The other build of this library only runs in the newest browsers.
import { getDocument, GlobalWorkerOptions } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { type PageRange, settleRanges } from '../../records/pageRange'
import { fetchFile, UnreadableFile } from '../core/files/content'
import { refuse } from './store'
import { type PageImage, toPageImage } from './pageImage'

/** The PDF worker and the files that documents rely on: character maps for Chinese, standard fonts and image decoders. */
const resources = import.meta.glob<string>(
  [
    '/node_modules/pdfjs-dist/legacy/build/pdf.worker.min.mjs',
    '/node_modules/pdfjs-dist/{cmaps,standard_fonts,wasm}/*.{bcmap,pfb,ttf,wasm}',
  ],
  { query: '?url&no-inline', import: 'default', eager: true },
)
const urlOf = (filename: string) => Object.entries(resources).find(([path]) => path.endsWith(`/${filename}`))![1]

/** Returns the class with which pdf.js fetches those files. It skips text whose file fails, so failures are noted in `missing`. */
const resourcesFor = (missing: string[]) =>
  class {
    async fetch({ filename }: { filename: string }) {
      const file = await fetchFile(urlOf(filename)).catch((error: unknown) => {
        if (filename.endsWith('.bcmap')) missing.push(filename)
        throw error
      })
      return new Uint8Array(await file.arrayBuffer())
    }
  }

GlobalWorkerOptions.workerSrc = urlOf('pdf.worker.min.mjs')
// Fetched now, so that the browser has it cached when the server is away.
void fetch(GlobalWorkerOptions.workerSrc)

async function openPdf(file: File, missing: string[] = []) {
  const data = await file.arrayBuffer().catch((failure) => Promise.reject(new UnreadableFile(failure)))
  const loading = getDocument({ data, BinaryDataFactory: resourcesFor(missing), useWorkerFetch: false })
  const pdf = await loading.promise.catch(async ({ name }) => {
    await loading.destroy()
    return refuse(name === 'PasswordException' ? '请先去掉这个文件的密码！' : 'PDF文件已损坏，无法读取！')
  })
  return { pdf, close: () => loading.destroy() }
}

/** Settles which pages of a PDF are imported; see `settleRanges`. */
export async function settlePdfRanges<Range extends PageRange>(file: File, asked: readonly Range[]) {
  const { pdf, close } = await openPdf(file)
  await close()
  const settled = settleRanges(asked, pdf.numPages)
  return settled.ranges.length ? settled : refuse('文件中没有这些页！')
}

/** Renders a range of a PDF's pages one by one. Each image's title is its page number. */
export async function* pdfPages(file: File, { Pagefrom, Pageto }: PageRange, dpi: number, quality = 0.95) {
  const missing: string[] = []
  const { pdf, close } = await openPdf(file, missing)
  try {
    for (let number = Pagefrom; number <= Pageto; number++) {
      const page = await pdf.getPage(number)
      // One unit of the page counts as one pixel at 96 dpi.
      const viewport = page.getViewport({ scale: dpi / 96 })
      const canvas = new OffscreenCanvas(Math.round(viewport.width), Math.round(viewport.height))
      await page.render({ canvas: canvas as unknown as HTMLCanvasElement, viewport }).promise
      if (missing.length) refuse('这个文件的文字需要连接服务器才能显示！')
      const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality })
      yield await toPageImage(new File([picture], `${number}.jpg`, { type: picture.type }))
      page.cleanup()
    }
  } finally {
    await close()
  }
}

export async function renderPdfPages(...range: Parameters<typeof pdfPages>) {
  const images: PageImage[] = []
  for await (const image of pdfPages(...range)) images.push(image)
  return images
}
