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
