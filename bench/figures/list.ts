/*
 * Builds the list page with Vite into a temporary folder, serves it on a free port and drives it
 * in the browser. Long tasks are observed only once the first row is there, so mounting stays out
 * of the figure. What counts is the longest task during two sorts, a page turn and the switch to
 * 10,000 rows a page.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build, preview } from 'vite'
import type { Figure, Fixture } from '../main'
import { observeLongTasks } from '../pause'

/** A list of 10,000 rows is sorted, paged, and shown whole: the longest time that the page does not react. */
export default async function list({ browser }: Fixture): Promise<Figure[]> {
  const outDir = mkdtempSync(join(tmpdir(), 'list-'))
  await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true, rolldownOptions: { input: 'bench/list/index.html' } } })
  const server = await preview({ build: { outDir }, preview: { port: 0 } })
  const page = await browser.newPage()
  await page.goto(`${server.resolvedUrls!.local[0]}bench/list/index.html`)
  await page.getByRole('cell', { name: '王老师0', exact: true }).waitFor()
  const longestPause = await observeLongTasks(page)

  const header = page.getByRole('columnheader', { name: '姓名' })
  await header.getByRole('button').click()
  await page.locator('.btn-next').click()
  await header.getByRole('button').click()
  await page.getByLabel('每页条数').selectOption('10000')
  // A page of 10 rows has no row 40, so this row appears only when the long page has been
  // rendered.
  await page.getByRole('row').nth(40).waitFor()
  await page.evaluate(() => new Promise(requestAnimationFrame))
  const value = await longestPause()
  await page.close()
  await server.close()
  rmSync(outDir, { recursive: true })
  return [{ label: 'longest pause in a list of 10,000 rows', value, unit: 'ms', max: 50 }]
}
