import { jsPDF } from 'jspdf'
import { common } from '../core/common'
import type { Reader } from './engine/reader'
import { pagePicture } from './pagePicture'

const printScale = 4

/**
 * Returns a PDF of these pages in the lesson's order, or undefined if the reader is left meanwhile. The pane shows each in
 * turn, and then its own page again.
 */
export async function exportPdf(
  view: Element,
  { state, turnTo, handleCurrentChange }: Reader,
  pages: readonly number[],
): Promise<Blob | undefined> {
  const pageBefore = state.currentPage
  const pdf = new jsPDF({ unit: 'mm' }).deletePage(1)
  try {
    for (const page of pages.toSorted((a, b) => a - b)) {
      // The page stays silent, or the marks of its reading would be printed.
      turnTo(page)
      const picture = await pagePicture(view, state, { scale: printScale })
      if (!view.isConnected) return undefined
      const width = common.pagesizew || 210
      const height = (width * picture.height) / picture.width
      pdf.addPage([width, height], width > height ? 'landscape' : 'portrait')
      pdf.addImage(new Uint8Array(await picture.file.arrayBuffer()), 'JPEG', 0, 0, width, height, `page${page}`)
    }
  } finally {
    if (view.isConnected) handleCurrentChange(pageBefore)
  }
  return pdf.output('blob')
}
