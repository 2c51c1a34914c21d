import type { Page } from '@playwright/test'
import { createLesson, element, lessonPage } from './reader/lessons'
import { expect, test as base } from './start'

type Spot = [x: number, y: number]

/** Every test begins in hand mode, on the first of three pages. The second page is short. */
const test = base.extend<{ lid: number }>({
  lid: [
    async ({ page, post, signIn }, use) => {
      const itemvs = Object.entries({ 春: 141, 夏: 30, 秋: 141 }).map(([Title, Bgheight]) =>
        lessonPage({ Bgheight, elements: [element({ Title })] }),
      )
      const lid = await createLesson(post, { itemvs })
      await signIn('author', `/#/showlessonread?lid=${lid}`)
      await button(page, '手写').click()
      await page.locator('.pen-pad.live').waitFor()
      await use(lid)
    },
    { auto: true },
  ],
})
test.use({ viewport: { width: 1280, height: 800 }, hasTouch: true })

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last()

async function openTab(page: Page, name: string) {
  if (!(await page.locator('.play-setting').isVisible())) await button(page, '播放设置').click()
  await page.getByRole('tab', { name }).click()
}

async function splitInThree(page: Page) {
  await openTab(page, '分屏')
  await page.locator('.play-setting').getByText('横向三屏', { exact: true }).click()
  await button(page, '确定').click()
  await expect(page.locator('.reading-page')).toHaveCount(3)
}

/** Drags with a mouse or pen between spots of the first page, in its pixels. */
async function drag(page: Page, from: Spot, to: Spot, pointerType: 'mouse' | 'pen' = 'mouse') {
  const origin = (await page.locator('.drawing-surface').first().boundingBox())!
  const devtools = await page.context().newCDPSession(page)
  const send = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', part: number) => {
    const [x, y] = [origin.x + from[0] + part * (to[0] - from[0]), origin.y + from[1] + part * (to[1] - from[1])]
    const buttons = Number(type !== 'mouseReleased')
    return devtools.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', buttons, pointerType, force: 0.5 })
  }
  await send('mousePressed', 0)
  for (let i = 1; i <= 8; i++) await send('mouseMoved', i / 8)
  await send('mouseReleased', 1)
}

/** Returns for each spot whether a pane shows ink within 2 pixels. Spots are pixels of a page that has the whole window. */
const inkAt = (page: Page, spots: Spot[], pane = 0) =>
  page
    .locator('.pane')
    .nth(pane)
    .evaluate((root, spots) => {
      const canvases = [...root.querySelectorAll<HTMLCanvasElement>('.bitmap, .pen-pad canvas')].filter(
        (each) => each.offsetWidth,
      )
      return spots.map(([x, y]) =>
        canvases.some((canvas) => {
          const k = canvas.width / 1259
          return canvas
            .getContext('2d')!
            .getImageData(x * k - 2, y * k - 2, 5, 5)
            .data.some((value, i) => i % 4 === 3 && value > 30)
        }),
      )
    }, spots)

/** Waits until there is ink at the spots `on` and none at the spots `off`. */
const expectInk = (page: Page, on: Spot[], off: Spot[] = [], pane = 0) =>
  expect.poll(() => inkAt(page, [...on, ...off], pane)).toEqual([...on.map(() => true), ...off.map(() => false)])

async function saveRecord(page: Page, outcome = '成绩保存成功！') {
  await button(page, '保存成绩').click()
  await page.getByLabel('记录标题').fill('笔记')
  await page.getByLabel('记录标题').press('Enter')
  await expect(page.getByText(outcome)).toBeVisible()
}

async function chooseRecord(page: Page) {
  await page.reload()
  await button(page, '查看成绩').click()
  await page.getByRole('dialog').getByText('笔记').click()
}

// prettier-ignore
test('writing stays with its page and in the saved record, on the same spot in one pane and in three', async ({ page }) => {
  await drag(page, [100, 200], [300, 200])
  await button(page, '下一页').click()
  await expectInk(page, [], [[200, 200]])
  await button(page, '上一页').click()
  await drag(page, [100, 400], [300, 400], 'pen')
  await saveRecord(page)

  await chooseRecord(page)
  await expectInk(page, [[200, 200], [200, 400]], [[200, 300]])
  await splitInThree(page)
  for (const pane of [0, 2]) await expectInk(page, [[200, 200], [200, 400]], [[200, 300]], pane)
})

test('a stroke is whole, though the device is turned meanwhile', async ({ page }) => {
  const { x, y } = (await page.locator('.drawing-surface').boundingBox())!
  await page.mouse.move(x + 100, y + 100)
  await page.mouse.down()
  await page.mouse.move(x + 250, y + 100, { steps: 8 })
  await page.setViewportSize({ width: 800, height: 1280 })
  await expect.poll(async () => (await page.locator('.page').boundingBox())!.width).toBeLessThan(800)
  await page.mouse.move(x + 400, y + 100, { steps: 8 })
  await page.mouse.up()
  await expectInk(
    page,
    [
      [105, 100],
      [200, 100],
      [300, 100],
      [395, 100],
    ],
    [
      [250, 80],
      [250, 120],
      [420, 100],
    ],
  )
})

test('one writes through a dialog from the moment that it closes', async ({ page }) => {
  await page.addStyleTag({ content: ':root { --el-transition-duration: 9s !important }' })
  await button(page, '保存成绩').click()
  await button(page, '取消').click()
  await drag(page, [400, 200], [800, 200])
  await expectInk(page, [[600, 200]])
})

test('a second tap on 手写 ends the writing, and 撤销 and 橡皮 are beside it', async ({ page }) => {
  const { x, y, width, height } = (await button(page, '手写').boundingBox())!
  await drag(page, [100, 100], [300, 100], 'mouse')
  await button(page, '橡皮').click()
  await expect(button(page, '橡皮')).toHaveClass(/\bon\b/)
  await button(page, '撤销').click()
  await expectInk(page, [], [[200, 100]])
  for (const isWriting of [false, true, false]) {
    await page.mouse.click(x + width / 2, y + height / 2)
    await expect(button(page, '橡皮')).toBeVisible({ visible: isWriting })
    await expect(button(page, '缩放')).toBeVisible({ visible: !isWriting })
    await expect(button(page, '播放')).toBeVisible()
  }
})

// prettier-ignore
test('quick taps are dots, two fingers scroll without ink, and the touch that activates a pane also writes', async ({ page }) => {
  const { x, y } = (await page.locator('.drawing-surface').boundingBox())!
  for (const left of [100, 150, 200]) await page.touchscreen.tap(x + left, y + 100)
  await expectInk(page, [[100, 100], [150, 100], [200, 100]])
  await openTab(page, '写画')
  await button(page, '撤销').click()
  await expectInk(page, [[100, 100], [150, 100]], [[200, 100]])

  const devtools = await page.context().newCDPSession(page)
  const fingers = (top: number) => [{ x: x + 300, y: y + top, id: 0 }, { x: x + 400, y: y + top, id: 1 }]
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: fingers(500) })
  for (const top of [450, 400, 300]) await devtools.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: fingers(top) })
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await expect.poll(() => page.locator('.scroller').evaluate(({ scrollTop }) => scrollTop)).toBe(200)
  await expectInk(page, [], [[300, 500], [400, 500]])

  await splitInThree(page)
  await page.getByRole('button', { name: '手写' }).first().click()
  const second = page.locator('.pane').nth(1)
  const area = (await second.locator('.pen-pad.live').boundingBox())!
  const tap = ([left, top]: Spot) => page.touchscreen.tap(area.x + (left * area.width) / 1259, area.y + (top * area.width) / 1259)
  await tap([600, 600])
  await expect(second).toHaveClass(/active/)
  await tap([900, 600])
  await expectInk(page, [[600, 600], [900, 600]], [], 1)
})

// prettier-ignore
test('cut, drag and paste move an area, and a line begun near the corner of the ruler starts on it', async ({ page }) => {
  await drag(page, [50, 50], [250, 50])
  await openTab(page, '绘图尺')
  await button(page, '剪切').click()
  await expectInk(page, [], [[150, 50]])
  // A second tap doesn't put the hole in the place of the piece, and after 撤销 there is something to cut again, however quickly
  // they come.
  const undo = await button(page, '撤销').elementHandle()
  await button(page, '剪切').evaluate(
    (cut: HTMLElement, undo) => [cut, undo as HTMLElement, cut, cut].forEach((each) => each.click()),
    undo,
  )
  await drag(page, [150, 100], [349, 400])
  await page.keyboard.press('ArrowRight')
  await button(page, '粘贴').click()
  await expectInk(page, [[350, 350]], [[150, 50]])
  await button(page, '粘贴').click()
  await expect(page.getByText('请先上传嵌入图片文件！')).toBeVisible()

  // The top left corner is now at 200, 300.
  await openTab(page, '写画')
  await page.getByRole('radiogroup', { name: '绘图尺' }).getByText('显示').click()
  await button(page, '直线').click()
  await drag(page, [200, 293], [20, 300])
  await expectInk(page, [[198, 299]], [[198, 292]])
})

test('what was cut and not pasted stays on its page when that turns or is saved', async ({ page }) => {
  const cut = async () => {
    await openTab(page, '绘图尺')
    await button(page, '剪切').click()
    await expectInk(page, [], [[150, 50]])
  }
  await drag(page, [50, 50], [250, 50])
  await cut()
  await button(page, '下一页').click()
  await expectInk(page, [], [[150, 50]])
  await button(page, '上一页').click()
  await expectInk(page, [[150, 50]])
  // The page may also turn while the piece is still being cut out.
  const next = await button(page, '下一页').elementHandle()
  await button(page, '剪切').evaluate(
    (button: HTMLElement, next) => [button, next as HTMLElement].forEach((each) => each.click()),
    next,
  )
  await expectInk(page, [], [[150, 50]])
  await button(page, '上一页').click()
  await expectInk(page, [[150, 50]])
  await cut()
  await saveRecord(page)
  await chooseRecord(page)
  await expectInk(page, [[150, 50]])
})

// prettier-ignore
test('fill, eraser, clear and restore change the picture, and undo takes one step back', async ({ page }) => {
  await openTab(page, '写画')
  await button(page, '矩形').click()
  await button(page, '撤销').click()
  await expect(page.getByText('没有可恢复的图片！')).toBeVisible()
  await drag(page, [100, 100], [400, 300])
  await button(page, '填色').click()
  await drag(page, [200, 200], [200, 200])
  await expectInk(page, [[300, 200]], [[500, 200]])
  await button(page, '缓存').click()

  await button(page, '橡皮').click()
  await drag(page, [200, 200], [280, 200])
  // A pointer so fast that it reports only every 20 pixels still leaves nothing behind.
  await drag(page, [200, 250], [360, 250])
  await expectInk(page, [[240, 150]], [[240, 200], [230, 250]])
  await button(page, '撤销').click()
  await expectInk(page, [[230, 250]], [[240, 200]])
  await button(page, '撤销').click()
  await expectInk(page, [[240, 200]])

  await button(page, '画笔').click()
  await button(page, '清空').click()
  await expectInk(page, [], [[240, 200]])
  await button(page, '撤销').click()
  await expectInk(page, [[240, 200]])
  await button(page, '清空').click()
  await expectInk(page, [], [[240, 200]])
  await button(page, '恢复').click()
  await expectInk(page, [[240, 200]])
  await drag(page, [100, 500], [300, 500])
  await button(page, '缓存').click()
  await button(page, '撤销').click()
  await expectInk(page, [[240, 200]], [[200, 500]])
  await button(page, '恢复').click()
  await expectInk(page, [[240, 200], [200, 500]])
})

test('rubbing with a weak eraser takes away more than one pass, and the page keeps what it showed', async ({ page }) => {
  await openTab(page, '写画')
  await button(page, '填色').click()
  await drag(page, [300, 300], [300, 300])
  await expectInk(page, [[600, 600]])
  await button(page, '橡皮').click()
  for (const [name, value] of Object.entries({ 橡皮粗细: '60', 擦除强度: '0.3' })) {
    await page.getByRole('spinbutton', { name }).fill(value)
    await page.getByRole('spinbutton', { name }).blur()
  }
  const opacityAt = (y: number) =>
    page
      .locator('.bitmap')
      .evaluate((canvas: HTMLCanvasElement, y) => canvas.getContext('2d')!.getImageData(300, y, 1, 1).data[3]!, y)
  await drag(page, [150, 200], [450, 200])
  const { x, y } = (await page.locator('.drawing-surface').boundingBox())!
  await page.mouse.move(x + 150, y + 400)
  await page.mouse.down()
  for (const left of [450, 150, 450, 150]) await page.mouse.move(x + left, y + 400, { steps: 8 })
  const [passed, rubbed] = [await opacityAt(200), await opacityAt(400)]
  await page.mouse.up()
  expect(passed).toBeLessThan(200)
  expect(rubbed).toBeLessThan(passed / 2)
  await button(page, '下一页').click()
  await expectInk(page, [], [[600, 600]])
  await button(page, '上一页').click()
  await expectInk(page, [[600, 600]])
  await expect.poll(async () => Math.abs((await opacityAt(400)) - rubbed)).toBeLessThan(8)
  expect(Math.abs((await opacityAt(200)) - passed)).toBeLessThan(8)
})

// prettier-ignore
test('undo takes back one step at a time, whatever the tool, and also after a page turn', async ({ page }) => {
  await openTab(page, '写画')
  await button(page, '矩形').click()
  await drag(page, [100, 100], [400, 300])
  await button(page, '画笔').click()
  for (const y of [150, 200, 250]) await drag(page, [150, y], [350, y])
  await drag(page, [250, 120], [250, 280])
  await button(page, '撤销').click()
  await expectInk(page, [[250, 200]], [[250, 225]])
  await button(page, '下一页').dispatchEvent('click')
  await expectInk(page, [], [[250, 250]])
  await button(page, '上一页').dispatchEvent('click')
  await expectInk(page, [[250, 250]])
  await button(page, '直线').click()
  const left: Spot[] = [[100, 200], [250, 150], [250, 200], [250, 250]]
  const undone: Spot[] = []
  while (left.length) {
    undone.push(left.pop()!)
    await button(page, '撤销').click()
    await expectInk(page, left, undone)
  }
  await button(page, '撤销').click()
  await expect(page.getByText('没有可恢复的图片！')).toBeVisible()
})

test('清空 takes a full page away at once, a save stores it empty, and 撤销 brings all of it back', async ({
  page,
  post,
  lid,
}) => {
  await page.locator('.pen-pad canvas').evaluate((canvas) => {
    const { left, top } = canvas.getBoundingClientRect()
    const mouse = { bubbles: true, isPrimary: true, pointerType: 'mouse' }
    for (let i = 0; i < 200; i++)
      for (const [type, x] of [
        ['pointerdown', 0],
        ['pointermove', 20],
        ['pointerup', 40],
      ] as const) {
        const at = { clientX: left + 50 + 50 * (i % 20) + x, clientY: top + 50 + 50 * Math.floor(i / 20) }
        canvas.dispatchEvent(new PointerEvent(type, { ...mouse, ...at, buttons: Number(type !== 'pointerup') }))
      }
  })
  await openTab(page, '写画')
  const isEmptyAtOnce = await button(page, '清空').evaluate(async (button: HTMLElement) => {
    button.click()
    for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
    return [...document.querySelectorAll<HTMLCanvasElement>('.drawing-surface canvas')].every((canvas) =>
      canvas
        .getContext('2d')!
        .getImageData(0, 0, canvas.width, canvas.height)
        .data.every((value) => !value),
    )
  })
  expect(isEmptyAtOnce).toBe(true)
  await saveRecord(page)
  const [{ Result }] = await post('author', 'lesson/getresults', { body: { lessonid: lid } })
  expect(JSON.parse(Result).handpic[0]).toBe('')
  await openTab(page, '写画')
  await button(page, '撤销').click()
  await expectInk(page, [
    [70, 50],
    [1020, 500],
  ])
})

test('a second fill of the same place is no step', async ({ page }) => {
  await drag(page, [50, 50], [250, 50])
  await openTab(page, '写画')
  await button(page, '填色').click()
  for (const _ of [1, 2]) await drag(page, [500, 300], [500, 300])
  await expectInk(page, [[500, 400]])
  await button(page, '撤销').click()
  await expectInk(page, [[150, 50]], [[500, 400]])
})

test('on a shorter page the ruler stays within reach, and its panel keeps the focus', async ({ page }) => {
  await openTab(page, '绘图尺')
  await drag(page, [150, 100], [450, 600])
  await button(page, '圆').focus()
  await button(page, '下一页').dispatchEvent('click')
  await expect(page.locator('.page').getByText('夏').first()).toBeVisible()
  await expect(page.locator('.overlay-box')).toBeInViewport({ ratio: 0.4 })
  await expect(button(page, '圆')).toBeFocused()
})

test('a drawing that fails to load is kept, and so are the strokes written over it', async ({ page, post, people, lid }) => {
  const [userid, handpic] = [people.author.ID, ['data:image/png;base64,AAAA']]
  await post('author', 'lesson/insertresult', {
    body: { userid, lessonid: lid, title: '笔记', result: JSON.stringify({ handpic }) },
  })
  await chooseRecord(page)
  await button(page, '手写').click()
  await page.locator('.pen-pad.live').waitFor()
  await drag(page, [100, 200], [300, 200])
  await button(page, '下一页').click()
  await expect(page.getByText('笔迹图片加载失败，无法保存修改！')).toBeVisible()
  await button(page, '上一页').click()
  await expectInk(page, [[200, 200]])
  const saved = page.waitForRequest(/insertresult/)
  await saveRecord(page, '有些笔迹没有存上，其余的已经保存。')
  await button(page, '取消').click()
  expect((await saved).postData()).toContain('base64,AAAA')

  await button(page, '下一页').click()
  await button(page, '导出PDF').click()
  await button(page, '确定').click()
  await expect(page.getByText('页面输出失败: 笔迹图片加载失败')).toBeVisible()
  await expect(page.locator('.page').getByText('夏').first()).toBeVisible()
})

test('a fault of the code is told apart from a picture that fails to load: it is logged with its stack', async ({ page }) => {
  const logged = page.waitForEvent('console', (message) => /TypeError: no canvas\s+at /.test(message.text()))
  await page.evaluate(() => {
    OffscreenCanvas.prototype.getContext = () => {
      throw new TypeError('no canvas')
    }
  })
  await drag(page, [100, 200], [300, 200])
  await button(page, '下一页').click()
  await expect(page.getByText('笔迹图片加载失败，无法保存修改！')).toBeVisible()
  await logged
})

test("a child's drawing is saved when he leaves, and stays on its page when another one is withheld", async ({
  page,
  post,
  people,
  lid,
  signIn,
}) => {
  const { student } = people
  await post('author', 'selectlesson/insertselectlesson', { body: { ids: lid, userid: student.ID } })
  const [given] = await post('student', 'selectlesson/getselectlessons', { body: {} })
  const pages: { ID: number }[] = (await post('author', 'lesson/getlesson', { body: { id: lid } })).itemvs
  const withhold = (itemids: string) =>
    post('author', 'selectlesson/updateselectlesson', { body: { itemids }, query: { id0: given.ID } })
  const openRecord = async () => {
    await signIn('student', `/#/showlessonread?lid=${lid}&from=homekid`)
    await button(page, '菜单').click()
    await button(page, '查看成绩').click()
    await page.locator('.pick-list button').first().click()
  }

  await signIn('student', '/#/homekid')
  await page.locator(`[href*="lid=${lid}"]`).click()
  await button(page, '下一页').click()
  await expect(page.locator('.page').getByText('夏').first()).toBeVisible()
  await button(page, '手写').click()
  await page.locator('.pen-pad.live').waitFor()
  await drag(page, [100, 200], [300, 200])
  // The browser's own button asks too, and closing the question keeps the lesson open.
  await page.goBack()
  await page.getByRole('button', { name: '关闭此对话框' }).click()
  await expectInk(page, [[200, 200]])
  await button(page, '返回').click()
  await button(page, '保存').click()
  await expect(page.getByText('成绩保存成功！')).toBeVisible()
  await expect(page).toHaveURL(/homekid/)

  await withhold(String(pages[0]!.ID))
  await openRecord()
  await expect(page.locator('.page').getByText('夏').first()).toBeVisible()
  await expectInk(page, [[200, 200]])
  await withhold('')
  await openRecord()
  await expect(page.locator('.page').getByText('春').first()).toBeVisible()
  await expectInk(page, [], [[200, 200]])
  await button(page, '下一页').click()
  await expectInk(page, [[200, 200]])
})
