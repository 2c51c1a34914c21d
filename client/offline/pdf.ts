import { getDocument, GlobalWorkerOptions } from 'pdfjs-dist'
import { maxPages } from '../../records/item'
import { refuse } from './lessons'
import { type Sheet, sheetOf } from './sheets'

/** The reader itself, and what documents count on being there: tables of Chinese characters, common fonts, decoders of pictures. */
const resources = import.meta.glob<string>(
  [
    '/node_modules/pdfjs-dist/build/pdf.worker.min.mjs',
    '/node_modules/pdfjs-dist/{cmaps,standard_fonts,wasm}/*.{bcmap,pfb,ttf,wasm}',
  ],
  { query: '?url&no-inline', import: 'default', eager: true },
)
const addressOf = (filename: string) => Object.entries(resources).find(([path]) => path.endsWith(`/${filename}`))![1]

class Resources {
  fetch = async ({ filename }: { filename: string }) => new Uint8Array(await (await fetch(addressOf(filename))).arrayBuffer())
}

GlobalWorkerOptions.workerSrc = addressOf('pdf.worker.min.mjs')
// From now on the browser has it, also without the server.
void fetch(GlobalWorkerOptions.workerSrc)

/** Draws pages of a PDF, as many as there are. Their titles are their numbers. */
export async function pdfSheets(file: File, from: number, to: number, dpi: number): Promise<Sheet[]> {
  const reading = getDocument({ data: await file.arrayBuffer(), BinaryDataFactory: Resources, useWorkerFetch: false })
  try {
    const pdf = await reading.promise.catch(({ name }) =>
      refuse(name === 'PasswordException' ? '请先去掉这个文件的密码！' : 'PDF文件已损坏，无法读取！'),
    )
    const [first, last] = [Math.min(from, pdf.numPages), Math.min(to, pdf.numPages)]
    if (last - first >= maxPages) refuse(`一次最多导入${maxPages}页！`)
    const sheets: Sheet[] = []
    for (let number = first; number <= last; number++) {
      const page = await pdf.getPage(number)
      // The unit of a page is taken for a pixel of a screen with 96 to the inch.
      const viewport = page.getViewport({ scale: dpi / 96 })
      const canvas = new OffscreenCanvas(Math.round(viewport.width), Math.round(viewport.height))
      await page.render({ canvas: canvas as unknown as HTMLCanvasElement, viewport }).promise
      const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 })
      sheets.push(await sheetOf(new File([picture], `${number}.jpg`, { type: picture.type })))
      page.cleanup()
    }
    return sheets
  } finally {
    await reading.destroy()
  }
}
