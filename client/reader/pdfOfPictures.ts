const pointsPerMm = 72 / 25.4

/** A JPEG file that fills a page of this size, in millimetres. */
export interface PrintedPage {
  jpeg: Blob
  pixels: { width: number; height: number }
  width: number
  height: number
}

/** Returns a PDF of pictures. It is a list of pieces, so the browser can keep the pictures on disk instead of in memory. */
export function pdfOfPictures(pages: readonly PrintedPage[]): Blob {
  const pieces: (string | Blob)[] = []
  const offsets: number[] = []
  let length = 0
  const add = (...more: (string | Blob)[]) => {
    pieces.push(...more)
    for (const piece of more) length += typeof piece === 'string' ? piece.length : piece.size
  }
  const addObject = (...content: (string | Blob)[]) => {
    offsets.push(length)
    add(`${offsets.length} 0 obj\n`, ...content, '\nendobj\n')
  }

  add('%PDF-1.4\n')
  // Each page has three objects, which follow the first two.
  const firstOf = (page: number) => 3 + 3 * page
  addObject('<</Type /Catalog /Pages 2 0 R>>')
  addObject(`<</Type /Pages /Count ${pages.length} /Kids [${pages.map((_, page) => `${firstOf(page)} 0 R`).join(' ')}]>>`)
  for (const [index, { jpeg, pixels, ...size }] of pages.entries()) {
    const [width, height] = [size.width, size.height].map((side) => (side * pointsPerMm).toFixed(2))
    const [content, image] = [firstOf(index) + 1, firstOf(index) + 2]
    const draw = `${width} 0 0 ${height} 0 0 cm /Page Do`
    const resources = `<</XObject <</Page ${image} 0 R>>>>`
    addObject(`<</Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${height}] /Contents ${content} 0 R /Resources ${resources}>>`)
    addObject(`<</Length ${draw.length}>>\nstream\n${draw}\nendstream`)
    const form = `/Width ${pixels.width} /Height ${pixels.height} /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode`
    addObject(`<</Type /XObject /Subtype /Image ${form} /Length ${jpeg.size}>>\nstream\n`, jpeg, '\nendstream')
  }
  const start = length
  const entries = offsets.map((offset) => `${String(offset).padStart(10, '0')} 00000 n \n`).join('')
  const size = offsets.length + 1
  add(`xref\n0 ${size}\n0000000000 65535 f \n${entries}trailer\n<</Size ${size} /Root 1 0 R>>\nstartxref\n${start}\n%%EOF\n`)
  return new Blob(pieces, { type: 'application/pdf' })
}
