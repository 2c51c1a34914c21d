/*
 * Checks the dictionary and its writing pad by what a user would see or hear: strokes are drawn
 * with touch events, ink is read back from canvas pixels, and speech is followed through recorded
 * requests or a fake voice. Positions are given as fractions of the pad or cell, so the same
 * strokes and probes work at any size. The tests that start from the dictionary type a text, close
 * the editor with Escape and then open the pad on its first character.
 */
import type { Locator, Page } from '@playwright/test'
import sharp from 'sharp'
import { expectAccessible } from './accessibility'
import { click, recordRequests, tile } from './actions'
import { expect, test } from './start'

// Playwright's tap() throws in a context without hasTouch.
test.use({ viewport: { width: 1024, height: 768 }, hasTouch: true })

const inDialog = (page: Page, name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true })

/** Draws a line across the writing pad with a finger, between points given as fractions of its size. */
async function draw(page: Page, [x0, y0, x1, y1]: number[]) {
  // Hovering waits until the pad is visible and has stopped moving, so the box measured next is
  // where the touches will land.
  await page.locator('.writing-pad').hover()
  const { x, y, width } = (await page.locator('.writing-pad').boundingBox())!
  // The touches go through the DevTools protocol because Playwright's own touchscreen only taps.
  // This ties the helper to Chromium.
  const session = await page.context().newCDPSession(page)
  for (let step = 0; step <= 12; step++) {
    // Both axes are scaled by the width, which takes the pad to be square. For `across`, step 6
    // gives x = 0.1 + 0.8 * 6 / 12 = 0.5, the centre.
    const point = { x: x + (x0! + ((x1! - x0!) * step) / 12) * width, y: y + (y0! + ((y1! - y0!) * step) / 12) * width }
    await session.send('Input.dispatchTouchEvent', { type: step ? 'touchMove' : 'touchStart', touchPoints: [point] })
  }
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}
/**
 * These two lines fit the three points that ink() probes: `across` covers left and centre, [true,
 * true, false], and `down` covers centre and above, [false, true, true].
 */
const across = [0.1, 0.5, 0.9, 0.5]
const down = [0.5, 0.1, 0.5, 0.9]

/** Returns whether there is ink left of the pad's centre, in it, and above it. */
const ink = (page: Page) =>
  page.locator('.writing-pad canvas').evaluateAll((canvases: HTMLCanvasElement[]) =>
    [
      [0.25, 0.5],
      [0.5, 0.5],
      [0.5, 0.25],
    ].map(([x, y]) =>
      canvases.some((canvas) => canvas.getContext('2d')!.getImageData(x! * canvas.width, y! * canvas.height, 1, 1).data[3]),
    ),
  )

/** Returns where the middle of the black character in a cell is, as a fraction of the cell's height. */
async function middleOf(cell: Locator) {
  const { data, info } = await sharp(await cell.screenshot())
    .greyscale()
    .raw()
    .toBuffer({ resolveWithObject: true })
  // Raw greyscale data has one byte per pixel, so in an image 100 wide, row 3 is bytes 300 to 399.
  // Greys of 60 and above do not count as ink.
  const isInked = (row: number) => data.subarray(row * info.width, (row + 1) * info.width).some((grey) => grey < 60)
  const rows = Array.from({ length: info.height }, (_, row) => row).filter(isInked)
  // With ink from row 20 to row 79 of 100, this gives 99 / 2 / 100 = 0.495. A cell without ink
  // gives NaN, which is close to nothing, so a polling caller tries again.
  return (rows[0]! + rows.at(-1)!) / 2 / info.height
}

test.describe(() => {
  test.use({ withSamples: true })

  test('a writing lesson shows its stroke order, is traced, and leads back to its list', async ({ page }) => {
    await page.goto('/#/home?searchtitle=写字')
    await tile(page, '写字：人口手').click()
    await expect(page.locator('.words p')).toHaveText(['人口手足', '日月水火', '山石田土'])
    await expectAccessible(page)
    await page.getByRole('tab', { name: '笔顺' }).tap()
    // decode() rejects when the picture cannot be loaded, so a missing stroke order fails here.
    await page.getByAltText('手', { exact: true }).evaluate((image: HTMLImageElement) => image.decode())
    await click(page, '下一行')
    await expect(page.locator('.strokes img').first()).toHaveAttribute('alt', '日')

    await click(page, '写')
    await expect(page.getByAltText('日的笔顺')).toBeVisible()
    await expectAccessible(page)
    await draw(page, across)
    // The device is turned, and the writing grows with the pad.
    await page.setViewportSize({ width: 820, height: 1180 })
    await expect(page.locator('.writing-pad')).toHaveCSS('width', '531px')
    await expect(page.locator('.writing-pad')).toBeInViewport({ ratio: 1 })
    // The probes are fractions of the canvas, so the old line is found at the same places only if
    // it was scaled along with the pad.
    await expect.poll(() => ink(page)).toEqual([true, true, false])
    await page.getByText('橡皮擦').click()
    await draw(page, down)
    await page.getByText('触摸屏').click()
    await draw(page, down)
    expect(await ink(page)).toEqual([true, true, true])
    await click(page, '撤销')
    await click(page, '撤销')
    // The left is inked and the centre empty: the line across with its middle rubbed out. The two
    // undos have taken back the later stroke but not the erasing.
    expect(await ink(page)).toEqual([true, false, false])
    await click(page, '清空')
    expect(await ink(page)).toEqual([false, false, false])
    // 日 is the first character of its row, so going back wraps round to the last one, 火.
    await click(page, '上一个字')
    await expect(page.getByAltText('火的笔顺')).toBeVisible()

    await inDialog(page, '关闭').last().click()
    await click(page, '返回')
    await expect(page).toHaveURL(/#\/home\?.*searchtitle=/)
  })
})

test('any text shows plainly, and what is scratched out of a mask becomes writing', async ({ page, signIn }) => {
  await signIn('author', '/#/homeuser')
  await page.getByRole('link', { name: '字典' }).click()
  await click(page, '编')
  // The sample mixes Latin, a reading in 【】, a rare character, an empty line and something that
  // looks like markup. The reading is left out of the display, the empty line is kept, and <b>
  // must appear as text.
  await page.getByPlaceholder('请输入文字').fill('a 天【tiān】龘\n\n<b>')
  await page.keyboard.press('Escape')
  // The reload must not come before the text is in the history state, or it could be lost.
  await page.waitForFunction(() => history.state.typed)
  await page.reload()
  await expect(page.locator('.words p')).toHaveText(['a 天龘', '', '<b>'])
  await page.getByRole('tab', { name: '笔顺' }).click()
  // 天 is missing from the text here, while 龘 remains as a character.
  await expect(page.locator('.strokes p')).toHaveText(['a 龘', '', '<b>'])

  await click(page, '写')
  await click(page, '选择蒙版')
  await page.locator('.palette button').first().click()
  await expect(page.getByText('笔类型')).toBeHidden()
  await page.getByRole('tab', { name: '画笔' }).click()
  await draw(page, down)
  // The mask inks the whole pad, and the stroke down clears the centre and the point above it.
  // Deleting the mask turns this round: only the scratched path is left, as ink.
  expect(await ink(page)).toEqual([true, false, false])
  await page.getByTitle('删除').click()
  await expect.poll(() => ink(page)).toEqual([false, true, true])

  await click(page, '整行语音')
  await expect(page.getByRole('dialog', { name: '设置' }).locator('textarea')).toHaveValue('天龘')
})

test('each character that is handed over is spoken itself, not the one before it', async ({ page, signIn }) => {
  const trials = recordRequests(page, 'au/testaudio')
  await signIn('author', '/#/dict')
  await click(page, '编')
  await page.getByPlaceholder('请输入文字').fill('天地')
  await page.keyboard.press('Escape')
  await click(page, '写')
  const settings = page.getByRole('dialog', { name: '设置' })
  // The expected value is all texts requested so far, joined. The replay must not send another
  // request: a second one for 天 would make the next round read 天天地.
  for (const spoken of ['天', '天地']) {
    await click(page, '单字语音')
    for (const _ of ['a trial', 'its replay']) {
      await settings.getByRole('button', { name: '播放', exact: true }).click()
      await expect.poll(() => trials.map(({ txt }) => txt).join('')).toBe(spoken)
      await expect(page.getByText('合成语音成功！')).toHaveCount(1)
    }
    await settings.getByRole('button', { name: '关闭' }).last().click()
    // The message has to be gone before the next round, which counts exactly one.
    await expect(page.getByText('合成语音成功！')).toBeHidden()
    await click(page, '下一个字')
  }
})

test('a child hears the character on the pad, also while the one before it is still being said', async ({ page, signIn }) => {
  // The voice of a device takes its time, and goes on until it is stopped.
  await page.addInitScript(() => {
    // This voice ignores speak() while it is speaking, and only cancel() ends that. Without a
    // cancel before the second character, `said` would stay at 天.
    const voice = { said: '', speaking: false, cancel: () => void (voice.speaking = false), speak }
    function speak({ text }: SpeechSynthesisUtterance) {
      if (!voice.speaking) voice.said += text
      voice.speaking = true
    }
    // The window's own speechSynthesis is read-only, so plain assignment would not replace it.
    Object.defineProperty(window, 'speechSynthesis', { value: voice })
  })
  await signIn('student', '/#/dict')
  await click(page, '编')
  await page.getByPlaceholder('请输入文字').fill('天地')
  await page.keyboard.press('Escape')
  await click(page, '写')
  await click(page, '单字语音')
  await click(page, '下一个字')
  await click(page, '单字语音')
  expect(await page.evaluate(() => (speechSynthesis as unknown as { said: string }).said)).toBe('天地')
})

test('the same character again begins on a clean pad, and every font stands in the middle of its cell', async ({ page }) => {
  await page.goto('/#/dict')
  await click(page, '编')
  // With two equal characters the text on the pad does not change from one to the next, yet the
  // ink must still go.
  await page.getByPlaceholder('请输入文字').fill('妈妈')
  await page.keyboard.press('Escape')
  await click(page, '写')
  await draw(page, across)
  await click(page, '下一个字')
  expect(await ink(page)).toEqual([false, false, false])

  await page.getByRole('tab', { name: '字帖' }).click()
  for (const font of ['宋体', '黑体', '仿宋']) {
    await page.getByLabel('选择字体').selectOption(font)
    // A precision of 1 accepts a difference below 0.05, so the middle may lie between 0.45 and
    // 0.55 of the height.
    await expect.poll(() => middleOf(page.locator('.models .cell').first())).toBeCloseTo(0.5, 1)
  }
})

test('the pad stands still from the moment that it opens, so that a first stroke lands under the finger', async ({ page }) => {
  await page.goto('/#/dict')
  const write = page.getByRole('button', { name: '写', exact: true })
  // Clicking and measuring both happen inside the page, so no frame is missed on the way to the
  // test process.
  const places = await write.evaluate(async (button: HTMLElement) => {
    const seen = new Set<number>()
    button.click()
    // Watches for at least a second, and longer if the pad has not shown yet. Tops are rounded to
    // whole pixels and a pad without width is passed over, so any visible shift adds a second
    // entry to the set.
    for (const start = performance.now(); performance.now() < start + 1000 || !seen.size;) {
      await new Promise(requestAnimationFrame)
      const pad = document.querySelector('.pen-pad')?.getBoundingClientRect()
      if (pad?.width) seen.add(Math.round(pad.top))
    }
    return [...seen]
  })
  expect(places).toHaveLength(1)
})
