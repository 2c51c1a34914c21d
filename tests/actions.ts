import type { Page } from '@playwright/test'
import sharp from 'sharp'

export const click = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/** Finds the tile of a lesson or a student, whatever marks it carries. */
export const tile = (page: Page, title: string) => page.locator('.tile', { has: page.getByText(title, { exact: true }) })
/** Ticks the row of a record. */
export const tick = (page: Page, id: number) => page.getByLabel(`选择 ${id}`, { exact: true }).click()

/** Clicks a button that opens the file picker, and picks files. */
export async function choose(page: Page, command: string, files: Parameters<Page['setInputFiles']>[1]) {
  const chooser = page.waitForEvent('filechooser')
  await click(page, command)
  await (await chooser).setFiles(files)
}

/** Has the work on screen copied to the device. `copied` resolves when it is. */
export async function copyWork(page: Page) {
  const copied = page.waitForEvent('console', (message) => message.text() === 'copied')
  await page.evaluate(() => {
    const { put } = IDBObjectStore.prototype
    IDBObjectStore.prototype.put = function (...args) {
      this.transaction.addEventListener('complete', () => console.info('copied'))
      return put.apply(this, args)
    }
    dispatchEvent(new Event('pointerup'))
  })
  return { copied }
}

/** Records the page's requests to an endpoint from now on. Each entry merges the query and the JSON body. */
export function recordRequests(page: Page, endpoint: string) {
  const requests: Record<string, unknown>[] = []
  page.on('request', (request) => {
    if (request.url().includes(endpoint))
      requests.push({ ...Object.fromEntries(new URL(request.url()).searchParams), ...request.postDataJSON() })
  })
  return requests
}

/** Returns the bytes of a PNG picture of one colour. */
export const plainPng = (width: number, height: number, background: string) =>
  sharp({ create: { width, height, channels: 3, background } })
    .png()
    .toBuffer()

/** Returns a PDF file with the given number of pages, each 400 × 200 points. */
export function pdf(pages: number) {
  const numbers = Array.from({ length: pages }, (_, i) => i + 3)
  const pageObjects = numbers.map((n) => `${n} 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 200]>>endobj\n`).join('')
  const kids = numbers.map((n) => `${n} 0 R`).join(' ')
  const text = `%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[${kids}]/Count ${pages}>>endobj\n${pageObjects}trailer<</Root 1 0 R>>`
  return { name: '故事.PDF', mimeType: 'application/pdf', buffer: Buffer.from(text) }
}

/**
 * Returns a PDF file of one page that says 春天 and embeds no font. `more` adds entries to the page, and `collection` is the
 * character collection that the font claims.
 */
export function chinesePdf(more = '', collection = 'GB1') {
  const content = 'BT /F 150 Tf 20 50 Td <66255929> Tj ET'
  const descriptor = '<</Type/FontDescriptor/FontName/STSong-Light/Flags 6/FontBBox[0 -200 1000 900]>>'
  const system = `<</Registry(Adobe)/Ordering(${collection})/Supplement 2>>`
  const font = `<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo${system}/FontDescriptor${descriptor}>>`
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 200]${more}/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>`,
    `<</Length ${content.length}>>stream\n${content}\nendstream`,
    `<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts[${font}]>>`,
  ]
  const text = `%PDF-1.4\n${objects.map((object, i) => `${i + 1} 0 obj${object}\nendobj\n`).join('')}trailer<</Root 1 0 R>>`
  return { name: '语文.pdf', mimeType: 'application/pdf', buffer: Buffer.from(text) }
}
