import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { pageTypes } from '../records/item'
import { answerKinds, displays, uses } from '../records/item0'
import { lessonTypes } from '../records/lesson'
import { expectAccessible } from './accessibility'
import { choose, click, pdf, plainPng } from './actions'
import { createLesson, element, lessonPage } from './reader/lessons'
import { expect, test } from './start'

test.use({ viewport: { width: 1400, height: 800 } })

async function drag(page: Page, [x0, y0]: number[], [x1, y1]: number[]) {
  await page.mouse.move(x0!, y0!)
  await page.mouse.down()
  await page.mouse.move(x1!, y1!, { steps: 8 })
  await page.mouse.up()
}

/** Draws a level line through a spot given as fractions of the page. */
async function drawAt(page: Page, left: number, top: number) {
  const { x, y, width, height } = (await page.locator('.pen-pad.live').boundingBox())!
  await drag(page, [x + left * width - 40, y + top * height], [x + left * width + 40, y + top * height])
}

const pagesOf = (titles: string) =>
  [...titles].map((Title, i) => lessonPage({ Title, Seq: i + 1, Bgheight: 40 + i, elements: [element({ Title })] }))

const fileOf = (titles: string) =>
  gzipSync(JSON.stringify([{ ID: 5, Type: lessonTypes.combined, Title: '四季', itemvs: pagesOf(titles) }]))

async function openAndPlay(page: Page, buffer: Buffer) {
  await choose(page, '打开', { name: '四季.vorn', mimeType: 'application/gzip', buffer })
  await page.getByRole('link', { name: '播放' }).click()
}

test('the zoom frame moves and scales the content, and takes the arrow keys', async ({ page, post, signIn }) => {
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, { itemvs: pagesOf('春夏') })}`)
  await click(page, '缩放')
  const frame = page.locator('.zoom-frame')
  const { x, y, width, height } = (await frame.boundingBox())!
  await drag(page, [x + width - 4, y + height / 2], [x + width / 2 - 4, y + height / 2])
  await expect.poll(async () => (await frame.boundingBox())!.width / width).toBeCloseTo(0.5)
  const word = page.locator('.page').getByText('春').first()
  const before = (await word.boundingBox())!
  await drag(page, [x + 200, y + 200], [x + 300, y + 200])
  await expect.poll(async () => (await word.boundingBox())!.x - before.x).toBeCloseTo(100, 0)
  for (const key of ['ArrowRight', 'PageDown']) await page.keyboard.press(key)
  expect((await frame.boundingBox())!.x - x).toBeCloseTo(101, 0)
  await click(page, '手写')
  await expect(frame).toBeHidden()
  await expect(word).toBeVisible()
})

test('the chosen pages are exported in their order, with their drawings', async ({ page, post, signIn }) => {
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, { Title: '四季', itemvs: pagesOf('春夏秋') })}`)
  await click(page, '手写')
  await drawAt(page, 0.8, 0.5)
  await click(page, '下一页')
  await click(page, '导出PDF')
  const dialog = page.getByRole('dialog', { name: '选择输出页' })
  await dialog.getByText('全选').click()
  await expectAccessible(page)
  await click(page, '确定')
  await expect(page.getByText('至少要选择一个页面！')).toBeVisible()
  for (const title of '秋春') await dialog.getByText(title).click()
  const [download] = await Promise.all([page.waitForEvent('download'), click(page, '确定')])
  expect(download.suggestedFilename()).toBe('四季.pdf')
  await expect(page.locator('.page').getByText('夏').first()).toBeVisible()

  const text = readFileSync(await download.path(), 'latin1')
  const heights = [...text.matchAll(/MediaBox \[0 0 (\S+) (\S+)\]/g)].map(([, w, h]) => Math.round((100 * Number(h)) / Number(w)))
  expect(heights).toEqual([40, 42])
  const hasRedInk = [...text.matchAll(/stream\n(\xff\xd8.*?)\nendstream/gs)].map(async ([, jpeg]) => {
    const picture = sharp(Buffer.from(jpeg!, 'latin1'))
    const { width, height } = await picture.metadata()
    const spot = { left: Math.round(0.8 * width), top: Math.round(height / 2), width: 1, height: 1 }
    const [red, green] = await picture.extract(spot).raw().toBuffer()
    return red! - green! > 100
  })
  expect(await Promise.all(hasRedInk)).toEqual([true, false])
})

test('the marks of answers are printed on every page, not only on the one that is open', async ({ page, post, signIn }) => {
  const question = (Title: string) =>
    lessonPage({ Title, Type: pageTypes.choice, elements: [element({ Title: `${Title}！`, Correct: answerKinds.right })] })
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, { itemvs: ['花', '草'].map(question) })}`)
  for (const [index, answer] of ['花！', '草！'].entries()) {
    await page.getByRole('listitem', { name: `第 ${index + 1} 页` }).click()
    await page.getByText(answer, { exact: true }).click()
    await expect(page.getByRole('img', { name: '对' })).toBeVisible()
  }
  await click(page, '导出PDF')
  const [download] = await Promise.all([page.waitForEvent('download'), click(page, '确定')])
  const text = readFileSync(await download.path(), 'latin1')
  const hasMark = [...text.matchAll(/stream\n(\xff\xd8.*?)\nendstream/gs)].map(async ([, jpeg]) => {
    const pixels = await sharp(Buffer.from(jpeg!, 'latin1')).resize(400).raw().toBuffer()
    return pixels.some((red, i) => i % 3 === 0 && red < 60 && pixels[i + 1]! > 220 && pixels[i + 2]! < 60)
  })
  expect(await Promise.all(hasMark)).toEqual([true, true])
})

test('the words of a fixed page keep their place on its background, on screen and in print', async ({ page, post, signIn }) => {
  // The background fills the window: its upper 40% are red. The page is half as high.
  const red = await sharp(await plainPng(10, 4, 'red'))
    .extend({ bottom: 6, background: 'white' })
    .toBuffer()
  const Picfilecontent = `data:image/png;base64,${red.toString('base64')}`
  const fixed = lessonPage({ Bgfixed: 1, Bgheight: 50, Picfilecontent, elements: [element({ Title: '春' })] })
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, { itemvs: [fixed] })}`)
  const [sheet, pane] = [page.locator('.page'), page.locator('.reading-page')]
  expect((await sheet.boundingBox())!.y).toBe((await pane.boundingBox())!.y)
  const [download] = await Promise.all([page.waitForEvent('download'), click(page, '导出PDF')])
  const text = readFileSync(await download.path(), 'latin1')
  const picture = sharp(Buffer.from(/stream\n(\xff\xd8.*?)\nendstream/s.exec(text)![1]!, 'latin1'))
  const { height } = await picture.metadata()
  const greenAt = async (top: number) =>
    (
      await picture
        .clone()
        .extract({ left: 9, top: Math.round(top * height), width: 1, height: 1 })
        .raw()
        .toBuffer()
    )[1]
  expect([(await greenAt(0.7))! < 50, (await greenAt(0.9))! > 200]).toEqual([true, true])
})

test('turned pictures, and texts above and below them, lie on paper as on the screen', async ({ page, post, signIn }) => {
  const pictureOf = async (background: string) => {
    const half = await sharp(await plainPng(100, 50, background))
      .extend({ bottom: 50, background: 'black' })
      .toBuffer()
    return { Txtpic: displays.picture, Pictype: 1, Picfilecontent: `data:image/png;base64,${half.toString('base64')}` }
  }
  const { Picfilecontent } = await pictureOf('lime')
  const elements = [
    element({ ...(await pictureOf('red')), Static: uses.static, Left0: 10, Width0: 30, Height0: 20, Angle0: 30 }),
    element({ Title: '在上面', Left0: 15, Fsize0: 8, Width0: 30, Fcolor0: 'white' }),
    element({ ...(await pictureOf('blue')), Static: uses.static, Left0: 55, Width0: 35, Height0: 18, Zindex: 5 }),
    element({ Title: '被盖住', Left0: 60, Fsize0: 5, Width0: 20 }),
  ]
  const itemvs = [lessonPage({ Bgheight: 50, Picfilecontent, elements })]
  // The whole page fits above its navigation.
  await page.setViewportSize({ width: 1400, height: 900 })
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, { itemvs })}`)
  await expect(page.getByText('在上面')).toBeVisible()
  const shown = await page.locator('.page').screenshot({ style: '.page-navigation, .start-reading { visibility: hidden }' })
  const [download] = await Promise.all([page.waitForEvent('download'), click(page, '导出PDF')])
  const jpeg = /stream\n(\xff\xd8.*?)\nendstream/s.exec(readFileSync(await download.path(), 'latin1'))![1]!
  const small = (picture: Buffer) => sharp(picture).resize(100, 50, { fit: 'fill' }).removeAlpha().raw().toBuffer()
  const [screen, paper] = [await small(shown), await small(Buffer.from(jpeg, 'latin1'))]
  const differing = screen.filter((value, i) => Math.abs(value - paper[i]!) > 60).length
  expect(differing / screen.length).toBeLessThan(0.01)
})

test('a PDF waits for pictures that come late, and names the pages whose pictures never come', async ({ page, post, signIn }) => {
  const pageWith = async (colour: string) =>
    lessonPage({ Picfilecontent: `data:image/png;base64,${(await plainPng(40, 56, colour)).toString('base64')}` })
  const itemvs = await Promise.all(['white', 'red', 'blue'].map(pageWith))
  const lid = await createLesson(post, { Title: '照片', itemvs })
  const { itemvs: stored } = await post('author', 'lesson/getlesson', { body: { id: lid } })
  const [late, never] = stored.slice(1).map(({ Picfilename }: { Picfilename: string }) => `**${Picfilename}*`)
  await page.route(late, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 5000))
    await route.continue()
  })
  await page.route(never, (route) => route.abort())
  await signIn('author', `/#/showlessonread?lid=${lid}`)
  await click(page, '导出PDF')
  await click(page, '确定')
  await expect(page.getByText('第3页有图片没有加载出来')).toBeVisible()
  const [download] = await Promise.all([page.waitForEvent('download'), click(page, '保存')])
  const text = readFileSync(await download.path(), 'latin1')
  const pictures = [...text.matchAll(/stream\n(\xff\xd8.*?)\nendstream/gs)].map(([, jpeg]) => Buffer.from(jpeg!, 'latin1'))
  const { width } = await sharp(pictures[1]).metadata()
  const points = Number(/MediaBox \[0 0 (\S+)/.exec(text)![1])
  expect((72 * width) / points).toBeCloseTo(300, 0)
  const [red, green] = (await sharp(pictures[1]).stats()).channels
  expect([red!.mean > 230, green!.mean < 30]).toEqual([true, true])
})

test('drawings stay with their pages when pages of a lesson file are added, moved and deleted', async ({ page, signIn }) => {
  await signIn('author', '/#/offlinefile')
  await openAndPlay(page, fileOf('春夏秋冬'))
  await click(page, '手写')
  for (const tenth of [1, 2, 3, 4]) {
    if (tenth > 1) await click(page, '下一页')
    await drawAt(page, 0.5, tenth / 10)
  }
  await click(page, '保存成绩')
  await page.getByLabel('记录标题').fill('笔记')
  await page.getByLabel('记录标题').press('Enter')

  /** Checks in which tenth of its height each page has its line, 0 for none. It ends on the last page. */
  async function expectLines(expected: number[]) {
    while (await page.getByRole('button', { name: '上一页' }).isEnabled()) await click(page, '上一页')
    const line = () =>
      page.locator('.bitmap').evaluateAll(([canvas]: HTMLCanvasElement[]) => {
        const column = canvas?.getContext('2d')!.getImageData(canvas.width / 2, 0, 1, canvas.height).data
        const index = column?.findIndex(Boolean) ?? -1
        return index < 0 ? 0 : Math.round((10 * index) / column!.length)
      })
    for (const [i, tenth] of expected.entries()) {
      if (i) await click(page, '下一页')
      await expect.poll(line).toBe(tenth)
    }
  }

  for (const _ of [3, 2]) await click(page, '上一页')
  await click(page, '插入PDF')
  await choose(page, '上传PDF文件', pdf(2))
  await expect(page.getByRole('dialog')).toBeHidden()
  await expectLines([1, 2, 0, 0, 3, 4])
  await click(page, '编辑页面')
  await page.getByLabel('顺序').fill('5')
  await page.getByLabel('顺序').press('Enter')
  await expect(page.getByRole('dialog')).toBeHidden()
  await click(page, '下一页')
  await click(page, '删除页')
  await click(page, '是')
  await click(page, '空白页')
  await expectLines([4, 2, 0, 0, 0, 3])

  await click(page, '返回')
  await page.getByLabel('全选').click()
  await click(page, '保存')
  await click(page, '确定')
  const [saved] = await Promise.all([page.waitForEvent('download'), click(page, '下载学习记录')])
  await page.reload()
  await openAndPlay(page, readFileSync(await saved.path()))
  await click(page, '查看成绩')
  await page.getByRole('dialog').getByText('笔记').click()
  await expectLines([4, 2, 0, 0, 0, 3])
})

test('a picture becomes a page, whose background is drawn on and shows in its snapshot', async ({ page, signIn }) => {
  await signIn('author', '/#/offlinefile')
  await openAndPlay(page, fileOf('春'))
  await click(page, '编辑背景')
  await expect(page.getByText('背景图片不可编辑！')).toBeVisible()
  const buffer = await plainPng(800, 400, 'white')
  await choose(page, '插入图片', { name: '雪.PNG', mimeType: 'image/png', buffer })
  await expect(page.locator('.page img')).toBeVisible()
  await click(page, '编辑背景')
  // The dialog has stopped moving. Hovering over the pad would scroll it, as it is wider than its window.
  await page.getByRole('button', { name: '画笔', exact: true }).hover()
  await drawAt(page, 0.25, 0.5)
  await click(page, '保存')
  await expect(page.getByRole('dialog')).toBeHidden()
  await click(page, '截图')
  const hasDarkPixel = (canvases: HTMLCanvasElement[]) =>
    canvases.some((canvas) => {
      const { data } = canvas.getContext('2d')!.getImageData(canvas.width / 4, 0, 1, canvas.height)
      return data.some((red, i) => i % 4 === 0 && red < 128 && data[i + 3] === 255)
    })
  await expect.poll(() => page.getByRole('dialog').locator('canvas').evaluateAll(hasDarkPixel)).toBe(true)
})

test('a writing lesson plays from a file and leads back to the list, without a link to share', async ({ page, signIn }) => {
  await signIn('author', '/#/offlinefile')
  await openAndPlay(
    page,
    gzipSync(JSON.stringify([{ ID: 5, Type: lessonTypes.writing, Title: '写', Content: '天地', itemvs: [] }])),
  )
  await expect(page.locator('.words p')).toHaveText(['天地'])
  await expect(page.getByRole('button', { name: '播放设置' })).toBeVisible()
  await expect(page.getByRole('button', { name: '分享链接' })).toHaveCount(0)
  await click(page, '返回')
  await expect(page).toHaveURL(/offlinefile/)
})
