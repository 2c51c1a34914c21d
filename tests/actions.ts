import type { Page } from '@playwright/test'

export const click = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/** Ticks the row of a record. */
export const tick = (page: Page, id: number) => page.getByLabel(`选择 ${id}`, { exact: true }).click()

/** What a page asks an endpoint from now on: bodies, with what the address adds. */
export function watch(page: Page, endpoint: string) {
  const asked: Record<string, unknown>[] = []
  page.on('request', (request) => {
    if (request.url().includes(endpoint))
      asked.push({ ...Object.fromEntries(new URL(request.url()).searchParams), ...request.postDataJSON() })
  })
  return asked
}

/** A document of so many pages, each 400 × 200 points. */
export function pdf(pages: number) {
  const numbers = Array.from({ length: pages }, (_, i) => i + 3)
  const sheets = numbers.map((n) => `${n} 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 200]>>endobj\n`).join('')
  const kids = numbers.map((n) => `${n} 0 R`).join(' ')
  const text = `%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[${kids}]/Count ${pages}>>endobj\n${sheets}trailer<</Root 1 0 R>>`
  return { name: '故事.PDF', mimeType: 'application/pdf', buffer: Buffer.from(text) }
}
