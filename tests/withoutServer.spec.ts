/*
 * Checks what the client can still do when its server is stopped, silent or newly updated. Each
 * test gets its own server on a temporary copy of the prepared data and the built client, so it
 * may stop the one and alter the other. The tests first sign in and wait until the service worker
 * controls the page and has stored what it needs; only then is the server taken away. After that,
 * lesson files built in memory are opened and played.
 */
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { displays } from '../records/item0'
import { lessonTypes } from '../records/lesson'
import { sysNodes } from '../records/sys'
import { createApp } from '../server/app'
import { chinesePdf, choose, click } from './actions'
import { saveResultToFile } from './lessonFiles'
import { element, lessonPage, picture } from './reader/lessons'
import { expect, test as base } from './start'

/** A server that a test may stop, with a copy of the client that it may change. */
const test = base.extend<{ site: { address: string; client: string; stop(): Promise<void> } }>({
  // oxlint-disable-next-line no-empty-pattern
  site: async ({}, use) => {
    const folder = mkdtempSync(join(tmpdir(), 'qelvo-'))
    const client = join(folder, 'client')
    // `PREPARED` has to be set; copying from an undefined path throws before any server starts.
    cpSync(process.env.PREPARED!, folder, { recursive: true })
    // Compressed copies are left out, as they would still hold the old text after a test has
    // changed a file.
    cpSync(process.env.DIST ?? 'dist', client, { recursive: true, filter: (path) => !/\.(br|gz|woff2)$/.test(path) })
    const { app } = createApp({ folder, client })
    // Port 0 lets the system pick a free port, so tests can run side by side.
    await use({ address: await app.listen({ port: 0, host: '127.0.0.1' }), client, stop: () => app.close() })
    // Runs a second time after tests that stopped the server themselves. It comes before the
    // folder is removed, so that the server no longer uses the files.
    await app.close()
    rmSync(folder, { recursive: true })
  },
  // Replaces the shared server, so that signing in and page addresses lead to this one.
  server: ({ site }, use) => use(site.address),
})
test.use({ serviceWorkers: 'allow' })

const elements = [element({ Title: '小草' }), element({ Txtpic: displays.picture, Picfilecontent: picture('草') })]
const exercise = { Title: '认字', Type: lessonTypes.steps, itemvs: [lessonPage({ Title: '山' })] }
const lesson = { Title: '春天', Type: lessonTypes.combined, itemvs: [lessonPage({ elements })] }
/** Returns a lesson file as some JSON writers make it, with escaped slashes. */
const fileOf = (lessons: object[]) => ({
  name: '春天.vorn',
  mimeType: 'application/gzip',
  buffer: gzipSync(JSON.stringify(lessons).replaceAll('/', '\\/')),
})

/** The option lists are the last thing that is stored. */
const untilPrepared = (page: Page) =>
  page.waitForFunction(
    (key) => navigator.serviceWorker.controller && localStorage.getItem(key),
    `Options${sysNodes.lessonTypes}`,
    { timeout: 60_000 },
  )

async function stopAndReload(page: Page, site: { stop(): Promise<void> }) {
  await site.stop()
  // Only what the service worker has stored may help.
  await (await page.context().newCDPSession(page)).send('Network.clearBrowserCache')
  // The document and its scripts can now come from nowhere but the service worker.
  await page.reload()
  await expect(page.getByText('网络连接失败，无法使用服务器资源')).toBeVisible()
}

test('with the server stopped, a reload leads to lesson files, which play, and Chinese documents open', async ({
  page,
  signIn,
  site,
}) => {
  await signIn('author')
  // Has to come before the server stops: without a worker in control, the reload would find
  // nothing.
  await untilPrepared(page)
  await stopAndReload(page, site)

  await choose(page, '打开', [fileOf([lesson]), chinesePdf()])
  await page.getByRole('row', { name: '春天' }).getByRole('link', { name: '播放' }).click()
  await expect(page.getByText('小草').first()).toBeVisible()
  // A width of 0 would mean an image that is present but not decoded. The address is compared
  // whole, so the escaped slashes of the file must have been read back as plain ones.
  await expect(page.locator(`img[src="${picture('草')}"]`).first()).not.toHaveJSProperty('naturalWidth', 0)
  await page.getByLabel('返回').click()

  await page.getByRole('row', { name: '语文' }).getByRole('link', { name: '设计' }).click()
  const shown = page.locator('img[src^="blob:"]').first()
  // A blob address is valid only inside the page, so the bytes are read there and handed over as a
  // plain array, which can be serialised.
  const bytes = await shown.evaluate(async ({ src }: HTMLImageElement) => [
    ...new Uint8Array(await (await fetch(src)).arrayBuffer()),
  ])
  const { channels } = await sharp(Buffer.from(bytes)).stats()
  // A blank white page would have a mean of 255; letters that were really drawn pull it lower.
  expect(channels[0]!.mean).toBeLessThan(245)
})

test('a server that is switched off is not awaited for long', async ({ page, signIn }) => {
  await signIn('author')
  await untilPrepared(page)
  // It refuses nothing, so requests stay without an answer.
  await page.route('**/*', async (route) => route.request().method() === 'POST' || (await route.continue()))
  await page.reload()
  // Nothing fails by itself here, so the message appears only after the client gives up waiting,
  // which takes longer than the usual timeout.
  await expect(page.getByText('网络连接失败，无法使用服务器资源')).toBeVisible({ timeout: 60_000 })
  await choose(page, '打开', fileOf([lesson]))
  await page.getByRole('link', { name: '播放' }).click()
  await expect(page.getByText('小草').first()).toBeVisible()
})

test('with the server stopped, an exercise plays, and a page takes a drawing that is saved with its file', async ({
  page,
  signIn,
  site,
}) => {
  await signIn('student')
  await untilPrepared(page)
  await stopAndReload(page, site)
  // Both lessons are in one file and appear as separate rows.
  await choose(page, '打开', fileOf([lesson, exercise]))
  await page.getByRole('row', { name: '认字' }).getByRole('link', { name: '播放' }).click()
  await page.getByRole('region', { name: '预习' }).getByRole('button', { name: '山' }).click()
  await expect(page.locator('.popup')).toContainText('山')
  await page.goBack()

  await page.getByRole('row', { name: '春天' }).getByRole('link', { name: '播放' }).click()
  await click(page, '手写')
  await page.locator('.pen-pad.live').click()
  const [result] = await saveResultToFile(page)
  // With no server to take an upload, the drawing has to be inside the result itself.
  expect(result!.Result).toContain('data:image/png')
})

test('a new version leaves the open page working, and comes with the next reload', async ({ page, signIn, site }) => {
  await signIn('author')
  await untilPrepared(page)

  const change = (name: string, edit: (text: string) => string) =>
    writeFileSync(join(site.client, name), edit(readFileSync(join(site.client, name), 'utf8')))
  // The class marks the new version, so a test can tell which document is shown.
  change('index.html', (html) => html.replace('<body>', '<body class="new">'))
  // The changed script makes the browser see a new worker. The entries for the assets have to go
  // because those files are deleted next, and a missing file would make the installation fail.
  change('serviceWorker.js', (script) => script.replace(/\{"revision":null,"url":"assets\/[^"]*"\},?/g, ''))
  rmSync(join(site.client, 'assets'), { recursive: true })
  // `void` drops the registration, which cannot be passed out of the page.
  await page.evaluate(async () => void (await (await navigator.serviceWorker.ready).update()))
  // Installed but waiting: the new worker is ready while the old one still controls the open page.
  await expect.poll(() => page.evaluate(async () => (await navigator.serviceWorker.ready).waiting?.state)).toBe('installed')

  // Only the part after # changes, so the open document stays and goes on with the old version,
  // whose assets the server no longer has.
  await page.goto('/#/offlinefile')
  await choose(page, '打开', fileOf([lesson]))
  await page.getByRole('link', { name: '播放' }).click()
  await expect(page.getByText('小草').first()).toBeVisible()
  await expect(page.locator('body.new')).toHaveCount(0)
  await page.reload()
  await expect(page.locator('body.new')).toHaveCount(1)
})
