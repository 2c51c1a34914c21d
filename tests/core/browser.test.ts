import { readFile } from 'node:fs/promises'
import { expect, type Page, test } from '@playwright/test'
import { build, preview, type PreviewServer } from 'vite'
import type * as Harness from './harness'

declare const harness: typeof Harness

// The tests run in one worker, so that they share one build.
test.describe.configure({ mode: 'default' })
let server: PreviewServer
test.beforeAll(async () => {
  const outDir = 'test-results/core'
  await build({ logLevel: 'warn', build: { outDir, rolldownOptions: { input: 'tests/core/index.html' } } })
  server = await preview({ build: { outDir }, preview: { port: 0 } })
})
test.afterAll(() => server.close())

test.beforeEach(({ page }) => page.goto(`${server.resolvedUrls!.local[0]}tests/core/index.html`))

const boxOf = async (page: Page) => (await page.locator('.el-dialog').boundingBox())!

async function drag(page: Page, from: [number, number], to: [number, number]) {
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 4 })
  await page.mouse.up()
}

test('a dialog is dragged by its title bar, stays in the window, and its fields take the focus', async ({ page }) => {
  await page.evaluate(() => harness.mountDialog())
  await expect(page.locator('.el-dialog')).toHaveCSS('translate', '0px')

  await drag(page, [600, 70], [700, 170])
  expect(await boxOf(page)).toMatchObject({ x: 540, y: 150 })
  await drag(page, [700, 170], [-500, 5000])
  const { x, y, height } = await boxOf(page)
  expect([x, y + height]).toEqual([0, 800])

  await page.setViewportSize({ width: 390, height: 600 })
  await expect.poll(async () => (await boxOf(page)).y + height).toBe(600)
  await page.getByLabel('标题').click()
  await page.keyboard.type('春')
  await expect(page.getByLabel('标题')).toHaveValue('春')
})

test('a dialog is resized by its corner, fills the window, and goes back to where it was', async ({ page }) => {
  await page.evaluate(() => harness.mountDialog(true))
  const corner = (await page.locator('.dialog-grip').boundingBox())!
  await drag(page, [corner.x + 16, corner.y + 16], [corner.x + 116, corner.y + 216])
  const resized = await boxOf(page)
  expect(resized).toMatchObject({ x: 440, width: 500 })

  await page.getByRole('button', { name: '最大化' }).click()
  expect(await boxOf(page)).toEqual({ x: 0, y: 0, width: 1280, height: 800 })
  await page.locator('.el-dialog__title').dblclick()
  expect(await boxOf(page)).toEqual(resized)
})

test('pictures load when they come near, after three attempts they show that they are missing', async ({ page }) => {
  const requested: string[] = []
  await page.route('**/*.png', (route) => {
    const name = new URL(route.request().url()).pathname
    requested.push(name)
    return name === '/1.png'
      ? route.abort()
      : route.fulfill({ contentType: 'image/svg+xml', body: '<svg xmlns="http://www.w3.org/2000/svg"/>' })
  })
  await page.evaluate(() => harness.mountPictures(['/1.png', '/2.png', '/3.png', '/4.png']))
  const pictures = page.locator('main img')
  await expect(pictures.nth(1)).toHaveAttribute('src', '/2.png')
  await expect(pictures.nth(0)).toHaveAttribute('src', /^data:.*path/)
  await expect(pictures.nth(3)).toHaveAttribute('src', /^data:.*circle/)
  expect(requested.toSorted()).toEqual(['/1.png', '/1.png', '/1.png', '/2.png'])

  await pictures.nth(3).scrollIntoViewIfNeeded()
  await expect(pictures.nth(3)).toHaveAttribute('src', '/4.png')
})

test('a thumbnail has at most 20 KB, and what is no picture comes back as it is', async ({ page }) => {
  const { type, bytes, unchanged } = await page.evaluate(async () => {
    const canvas = document.createElement('canvas')
    canvas.width = canvas.height = 2000
    const context = canvas.getContext('2d')!
    for (let i = 0; i < 40_000; i++) {
      context.fillStyle = `hsl(${(i * 137) % 360} 90% ${(i * 31) % 100}%)`
      context.fillRect((i % 200) * 10, Math.floor(i / 200) * 10, 10, 10)
    }
    const small = await harness.compressBase64To20KB(canvas.toDataURL())
    const broken = `data:image/png;base64,${'A'.repeat(40_000)}`
    return {
      type: small.slice(0, 15),
      bytes: atob(small.split(',')[1]!).length,
      unchanged: (await harness.compressBase64To20KB(broken)) === broken,
    }
  })
  expect(type).toBe('data:image/jpeg')
  expect(bytes).toBeLessThanOrEqual(20 * 1024)
  expect(unchanged).toBe(true)
})

test('a frame is taken from a video, and a file that is none says so', async ({ page }) => {
  const video = `data:video/webm;base64,${(await readFile('tests/core/red.webm')).toString('base64')}`
  const frame = await page.evaluate(async (source) => {
    const image = new Image()
    image.src = await harness.getVideoFrame(source)
    await image.decode()
    const canvas = document.createElement('canvas')
    const context = canvas.getContext('2d')!
    context.drawImage(image, 0, 0)
    return { width: image.width, height: image.height, red: context.getImageData(9, 9, 1, 1).data[0]! }
  }, video)
  expect(frame).toMatchObject({ width: 64, height: 48 })
  expect(frame.red).toBeGreaterThan(200)
  await expect(page.evaluate(() => harness.getVideoFrame('data:video/webm;base64,AAAA'))).rejects.toThrow('视频加载失败')
})

test('a file is saved with what the device offers', async ({ page }) => {
  const messages: string[] = []
  page.on('console', (message) => messages.push(message.text()))

  const downloading = page.waitForEvent('download')
  await page.evaluate(() => harness.saveFile(btoa('春'.replace('春', 'spring')), '../春.txt', { fileType: '课文' }))
  const download = await downloading
  expect(download.suggestedFilename()).toBe('_春.txt')
  expect(await readFile(await download.path(), 'utf8')).toBe('spring')

  const app = await page.evaluate(async () => {
    const saved: string[] = []
    window.AndroidBridge = { saveFileFromBlob: (...file) => void saved.push(...file) }
    await harness.saveFile(new Uint8Array([1, 2, 3]), 'a.vorn')
    return saved
  })
  expect(app).toEqual(['AQID', 'a.vorn'])

  await page.evaluate(async () => {
    window.electronAPI = { saveFileWithDialog: async (name) => (name === 'a.vorn' ? '/home/a.vorn' : undefined) }
    await harness.saveFile('data:text/plain,a', 'a.vorn', { overrideMessage: '好' })
  })
  const save = (name: string) => page.evaluate((fileName) => harness.saveFile('AQID', fileName), name)
  await expect(save('b.vorn')).rejects.toThrow('用户取消了保存')
  await expect(save(' ')).rejects.toThrow('文件名不能为空')
  expect(messages).toEqual(['课文下载成功！', '文件已保存到下载目录', '好'])
})

test('the file picker still opens when the permission question was read for longer than a tap counts', async ({ page }) => {
  await page.evaluate(() => {
    Object.defineProperty(navigator, 'userActivation', { value: { isActive: false } })
    const globals = window as unknown as Record<string, (answer: string) => void>
    window.AndroidBridge = { requestPermission: (_, callback) => setTimeout(() => globals[callback]!('true')) }
    harness.common.isAPP = true
    void harness.pickFiles('.png')
  })
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '选择文件' }).click()
  await chooser
})

test('of the parts of closed pages only those are swept up that no lesson names', async ({ page, context }) => {
  const store = () =>
    harness.putPart({ Title: '春' }).then(async (named) => {
      const loose = await harness.putPart({ Title: '夏' })
      const put = (id: string, parts: string[]) =>
        harness.putLessons([{ id: id + named, kind: 'lesson', owner: 7, content: { parts: [parts] } }])
      return { parts: [named, loose], areStored: [await put('whole', [named]), await put('damaged', [named, 'gone'])] }
    })
  const closed = await context.newPage()
  await closed.goto(page.url())
  const [left, open] = [await closed.evaluate(store), await page.evaluate(store)]
  expect(left.areStored).toEqual([true, false])
  await closed.close()

  const next = await context.newPage()
  await next.goto(page.url())
  const titles = await next.evaluate(
    async (parts) => {
      await harness.sweepParts()
      return Promise.all(parts.map(async (id) => (await harness.getLeft<{ Title: string }>(id))?.Title))
    },
    [...left.parts, ...open.parts],
  )
  expect(titles).toEqual(['春', undefined, '春', '夏'])
})
