/*
 * Drives the whiteboard dialog in a real browser and judges the outcome by pixels, either on the
 * canvases on screen or in the picture file that was stored. A typical test opens the board, draws
 * with the mouse, changes tab or tool by its visible name, saves, then asks the server for the
 * current file name and decodes that file. The `editPicture` fixture prepares a lesson with one
 * picture and stops just before the board opens. Spots for drawing are screen pixels of the sheet,
 * while spots for a file are pixels of that file, so they agree when the sheet is shown at its
 * natural size.
 */
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { uses } from '../records/item0'
import { expectAccessible } from './accessibility'
import { choose, plainPng } from './actions'
import { createLesson, element, lessonPage } from './reader/lessons'
import { expect, test } from './start'

/**
 * The unit depends on the user of the spot: screen pixels from the sheet's upper left corner in
 * `drag` and `expectInk`, file pixels in `inspect`.
 */
type Spot = [x: number, y: number]

test.use({ viewport: { width: 1280, height: 800 } })

/**
 * Other dialogs, such as the one that asks about unsaved work, can be open at the same time, so
 * the board is found by its content.
 */
const board = (page: Page) => page.getByRole('dialog').filter({ has: page.locator('.whiteboard') })
/**
 * Without `exact`, 保存 would also match 不保存 and 保存尺寸. The last match is taken because a page
 * beneath the dialog may have a button of the same name.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()
const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true }).last().click()

/**
 * The wait begins before the click, so that a quick response is not missed. A board that has no
 * title yet asks for one first, so there the tests press 保存 themselves.
 */
const save = (page: Page) => Promise.all([page.waitForResponse('**/pic/uploadpicture*'), press(page, '保存')])

/** Closes the question about unsaved work, which goes on with it. */
const stay = (page: Page) => page.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '关闭此对话框' }).click()

/**
 * Fails when a question keeps the board open. Tests rely on that to show that nothing is left to
 * be saved.
 */
async function close(page: Page) {
  await board(page).locator('.el-dialog__headerbtn').click()
  await expect(board(page)).toBeHidden()
}

/** Drags between spots of the sheet, in its pixels on screen. Without `to` it dabs. */
async function drag(page: Page, [x, y]: Spot, to?: Spot) {
  // While the dialog slides in, the sheet moves under the pointer.
  await page.locator('.sheet-view:not(.dialog-fade-enter-active *)').waitFor()
  // Hovering can scroll the sheet, so its box is measured only afterwards. The end of the stroke
  // is computed from that box, whereas the start is given relative to the sheet.
  await page.locator('.sheet-view').hover({ position: { x, y } })
  const origin = (await page.locator('.sheet-view').boundingBox())!
  await page.mouse.down()
  // The steps give the pen points along the way. From x 100 to 300, a move event arrives about
  // every 25 pixels.
  if (to) await page.mouse.move(origin.x + to[0], origin.y + to[1], { steps: 8 })
  await page.mouse.up()
}

/**
 * Fields are set in the order of the object's keys, which matters where one number limits or
 * alters another.
 */
async function setNumbers(page: Page, numbers: Record<string, number>) {
  for (const [name, value] of Object.entries(numbers)) {
    await page.getByRole('spinbutton', { name }).fill(String(value))
    // Filling raises an input event alone; the change event, on which a number field takes over
    // its value, comes when the focus leaves.
    await page.getByRole('spinbutton', { name }).blur()
  }
}

/** Returns the size of a picture and for each spot whether it has dark ink. */
async function inspect(page: Page, url: string, spots: Spot[]) {
  // A data URL is decoded in place. Other addresses are fetched with the cookies of the page, so
  // the request is made as the user who is signed in.
  const file = url.startsWith('data:') ? Buffer.from(url.split(',')[1]!, 'base64') : await (await page.request.get(url)).body()
  // Transparent pixels become white and count as empty. Greyscale leaves one byte for each pixel,
  // which the index below depends on.
  const { data, info } = await sharp(file).flatten({ background: '#fff' }).greyscale().raw().toBuffer({ resolveWithObject: true })
  // In a picture 800 wide, the spot [400, 200] is byte 200 * 800 + 400 = 160400. A spot below the
  // last row reads undefined and counts as no ink, so a wrong height shows in `size` rather than
  // here.
  return { size: [info.width, info.height], ink: spots.map(([x, y]) => data[y * info.width + x]! < 128) }
}

/** Waits until there is ink on the sheet at the spots `on` and none at the spots `off`. */
const expectInk = (page: Page, on: Spot[], off: Spot[] = []) =>
  expect
    .poll(() =>
      page.locator('.sheet-view').evaluate(
        (sheet: HTMLElement, spots) =>
          spots.map(([x, y]) =>
            [...sheet.querySelectorAll<HTMLCanvasElement>('.bitmap, .pen-pad canvas')].some((canvas) => {
              // Canvas pixels for each screen pixel. A canvas of 800 pixels on a sheet 400 wide
              // gives 2, so the spot [100, 50] is looked up around [200, 100].
              const k = canvas.width / sheet.offsetWidth
              // A block of 5 by 5 pixels around the spot forgives rounding and slightly uneven
              // strokes.
              const { data } = canvas.getContext('2d')!.getImageData(x * k - 2, y * k - 2, 5, 5)
              // Only the alpha bytes are compared, every fourth one from index 3, so an opaque
              // light picture counts as ink too. A canvas that is not displayed has no
              // `offsetWidth` and is left out.
              return canvas.offsetWidth > 0 && data.some((value, i) => i % 4 === 3 && value > 30)
            }),
          ),
        [...on, ...off],
      ),
    )
    .toEqual([...on.map(() => true), ...off.map(() => false)])

/**
 * Light enough to stay well above the limit of 128 in `inspect`, so a plain background never
 * passes for ink.
 */
const yellow = ({ width, height } = { width: 800, height: 500 }) => plainPng(width, height, '#ffe9a8')

/** Opens the picture of a lesson's element on the whiteboard, from the page designer. */
const editPicture = test.extend<{
  size: { width: number; height: number }
  picture: Buffer
  /**
   * Asks the server at each call, so comparing an earlier result with a later one tells whether a
   * save has replaced the file.
   */
  stored(): Promise<string>
}>({
  size: [{ width: 800, height: 500 }, { option: true }],
  // A test that overrides `size` gets a yellow picture of that size; one that overrides `picture`
  // makes `size` irrelevant.
  picture: async ({ size }, use) => use(await yellow(size)),
  stored: async ({ page, post, signIn, picture }, use) => {
    const Picfilecontent = `data:image/png;base64,${picture.toString('base64')}`
    const id = await createLesson(post, {
      itemvs: [lessonPage({ elements: [element({ Title: '春', Txtpic: 1, Picfilecontent })] })],
    })
    await signIn('author', `/#/itemdesign?lid=${id}`)
    // The designer has to finish loading before the double click, which opens the settings of the
    // element.
    await expect(page.getByLabel('请稍候')).toBeHidden()
    await page.locator('.design-page img').dblclick()
    await tab(page, '图片')
    await press(page, '图片')
    // The test takes over with the dialog 编辑图片 open and the board still closed, which is why the
    // tests begin with `edit`. In the answer the outer `itemvs` are pages and the inner ones their
    // elements.
    await use(async () => (await post('author', 'lesson/getlesson', { body: { id } })).itemvs[0].itemvs[0].Picfilename)
  },
})
const edit = (page: Page) => page.getByRole('dialog', { name: '编辑图片' }).getByRole('button', { name: '编辑' }).click()

// prettier-ignore
editPicture('a picture shown at half its size is saved at its own, and the lesson shows it at once', async ({ page, stored }) => {
  await edit(page)
  await tab(page, '调整')
  // The background is shown at 400 by 250, half of the file's 800 by 500, and the board covers 300
  // by 200 of it, 50 pixels from the left and the top.
  await setNumbers(page, { 背景宽度: 400, 背景高度: 250, 白板宽度: 300, 白板高度: 200, 白板左距: 50, 白板上距: 50 })
  await tab(page, '写画')
  await drag(page, [100, 100], [300, 100])
  await press(page, '保存')
  await expect(page.getByText('上传图片成功！如果看到的不是修改后的图片，请重新加载课程。')).toBeVisible()
  // The middle of the stroke, [200, 100] on screen, has to be at [400, 200] in the file. Ink at
  // [400, 100] would mean that the height was not scaled, and [150, 200] lies left of where the
  // stroke begins.
  expect(await inspect(page, await stored(), [[400, 200], [400, 100], [150, 200]])).toEqual({ size: [800, 500], ink: [true, false, false] })

  await press(page, '裁剪')
  await press(page, '填色')
  // One dab with the fill tool; its colour has to reach the corner that is inspected below.
  await drag(page, [20, 150])
  await tab(page, '调整')
  await press(page, '旋转图片')
  await tab(page, '写画')
  await save(page)
  // Cropping leaves the board, 300 by 200 on screen and so 600 by 400 in the file. The quarter
  // turn makes that 400 by 600.
  expect(await inspect(page, await stored(), [[10, 10]])).toEqual({ size: [400, 600], ink: [true] })
  await close(page)
  await expect(page.getByRole('dialog', { name: '编辑图片' })).toBeHidden()
  await press(page, '确定')
  // The designer has to take over the new file name without a reload.
  await expect(page.locator('.design-page img')).toHaveAttribute('src', await stored())
})

editPicture('what was cut out of a picture is not in its file', async ({ page, stored }) => {
  await edit(page)
  await drag(page, [100, 100], [500, 100])
  await tab(page, '绘图尺')
  await press(page, '剪切')
  // The test leaves the ruler's box where it appears by itself. It covers [200, 100] but not [450,
  // 100], so the stroke loses one part and keeps the other.
  await expectInk(page, [[450, 100]], [[200, 100]])
  await tab(page, '写画')
  await save(page)
  // The sheet shows the picture at full size, so the same spots serve for screen and file. Reading
  // the file proves that the cut part is gone from the stored pixels and not merely hidden.
  expect(
    await inspect(page, await stored(), [
      [450, 100],
      [200, 100],
    ]),
  ).toEqual({ size: [800, 500], ink: [true, false] })
  await close(page)
})

/** It is as rough as a photo. */
const photo = () =>
  sharp({
    create: { width: 1200, height: 900, channels: 3, background: 'gray', noise: { type: 'gaussian', mean: 128, sigma: 30 } },
  })
    .blur(2)
    .jpeg({ quality: 70 })
    .toBuffer()

// oxlint-disable-next-line no-empty-pattern -- how Playwright is told that a fixture needs no other
editPicture.extend({ picture: async ({}, use) => use(await photo()) })(
  'a photo that is turned, cropped and drawn on stays a JPEG of about its size',
  async ({ page, stored, picture }) => {
    await edit(page)
    await tab(page, '调整')
    await press(page, '旋转图片')
    await tab(page, '写画')
    await drag(page, [100, 100], [300, 100])
    // The board was not resized, so cropping keeps the whole picture and the turned size of 900 by
    // 1200 remains.
    await press(page, '裁剪')
    await save(page)
    const saved = await (await page.request.get(await stored())).body()
    expect(await sharp(saved).metadata()).toMatchObject({ format: 'jpeg', width: 900, height: 1200 })
    // Noise hardly shrinks without loss, so a PNG would be far larger. The limit also catches a
    // JPEG that is written with needlessly high quality.
    expect(saved.length / picture.length).toBeLessThan(1.3)
    await close(page)
  },
)

/** Two frames, the second one blue. */
const movingGif = async () => {
  // Joined as animated, the two pictures become frames that follow each other, not one large
  // image.
  const frames = [await plainPng(80, 50, 'red'), await plainPng(80, 50, 'blue')]
  return sharp(frames, { join: { animated: true } })
    .gif({ delay: [100, 100] })
    .toBuffer()
}

// oxlint-disable-next-line no-empty-pattern -- as above
editPicture.extend({ picture: async ({}, use) => use(await movingGif()) })(
  'a moving picture stands still after it was drawn on, which its owner is told before',
  async ({ page, stored }) => {
    const before = await stored()
    await edit(page)
    await expect(page.getByText('动图编辑后就不动了。')).toBeVisible()
    await page.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '取消' }).click()
    // After 取消 the board must not open. The second attempt answers the same question with 编辑.
    await expect(page.locator('.sheet-view')).toBeHidden()
    await edit(page)
    await page.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '编辑' }).click()
    await drag(page, [10, 10], [60, 10])
    // Drawing alone stores nothing; the file name may change only with the save that follows.
    expect(await stored()).toBe(before)
    await save(page)
    expect(await stored()).toMatch(/png$/)
  },
)

test('in a lesson file, too, the owner of a moving picture is told before', async ({ page, signIn }) => {
  await signIn('author', '/#/offlinefile')
  await choose(page, '打开', { name: '动.gif', mimeType: 'image/gif', buffer: await movingGif() })
  await page.getByRole('link', { name: '播放' }).click()
  await press(page, '编辑背景')
  await expect(page.getByText('动图编辑后就不动了。')).toBeVisible()
})

editPicture.extend({ size: { width: 800, height: 800 } })(
  'a picture that fails to load is neither overwritten nor distorted',
  async ({ page, stored }) => {
    const before = await stored()
    // Blocks just this picture, so the rest of the page and the upload still work.
    await page.route(`**${before}`, (route) => route.abort())
    await edit(page)
    // The sheet accepts strokes although its background is missing, which makes the save that
    // follows risky for the stored picture.
    await drag(page, [100, 100], [300, 100])
    await press(page, '保存')
    await page.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '取消' }).click()
    await expect(page.getByText('背景图片加载失败！')).toBeVisible()
    expect(await stored()).toBe(before)

    // The board stays open with its stroke. Once the address can be reached again, the same
    // drawing has to be saved together with the picture, without being drawn anew.
    await page.unrouteAll()
    await save(page)
    // Converts 100 screen pixels to file pixels, since the sheet may be smaller than the picture.
    // On a sheet 400 wide this gives 200, and the spot [400, 200] is then [200, 100] on screen,
    // the middle of the stroke.
    const at = Math.round((100 * 800) / (await page.locator('.sheet-view').boundingBox())!.width)
    expect(await inspect(page, await stored(), [[2 * at, at]])).toEqual({ size: [800, 800], ink: [true] })

    await drag(page, [100, 200], [300, 200])
    await page.keyboard.press('Escape')
    await stay(page)
    // The second Escape is pressed in another tab and has to bring up the same question.
    await tab(page, '绘图尺')
    await page.keyboard.press('Escape')
    await press(page, '不保存')
    await expect(board(page)).toBeHidden()
  },
)

editPicture.extend({ size: { width: 4000, height: 3000 } })(
  'eleven steps on a photograph can be taken back, and then nothing is left to save',
  async ({ page, stored }) => {
    const before = await stored()
    await edit(page)
    await drag(page, [100, 100], [300, 300])
    await tab(page, '调整')
    // The picture is wider than high and each quarter turn swaps the sides, so an odd number of
    // turns gives a tall sheet.
    const shape = async () => {
      const { width, height } = (await page.locator('.sheet-view').boundingBox())!
      return width > height ? 'wide' : 'tall'
    }
    for (let turn = 1; turn <= 10; turn++) {
      await press(page, '旋转图片')
      // Waits for each turn to show before the next press; otherwise a lost or merged turn could
      // go unnoticed on so large a picture.
      await expect.poll(shape).toBe(turn % 2 ? 'tall' : 'wide')
    }
    await tab(page, '写画')
    // `turn` is the number of turns that remain after the press: the first undo leaves 9 and a
    // tall sheet, the tenth leaves 0 and a wide one.
    for (let turn = 9; turn >= 0; turn--) {
      await press(page, '撤销')
      await expect.poll(shape).toBe(turn % 2 ? 'tall' : 'wide')
    }
    // The eleventh undo takes back the stroke, which was the first step. Closing then has to
    // succeed without a question.
    await press(page, '撤销')
    await close(page)
    expect(await stored()).toBe(before)
  },
)

// prettier-ignore
test('a board keeps all ink through saving, renaming and closing, and the next user finds none of it', async ({ page, post, signIn }) => {
  await signIn('author')
  await press(page, '白板')
  await press(page, '橡皮')
  await expect(page.getByText('没有可擦除的内容！')).toBeVisible()
  await expectAccessible(page)
  await drag(page, [50, 50], [350, 50])
  await press(page, '保存')
  await page.getByLabel('白板标题').fill('板书')
  await press(page, '确定')
  await expect(page.getByText('上传图片成功！')).toBeVisible()
  // From here on, each stroke is unsaved when the next thing happens to the board: this one when
  // it is renamed, the one at 150 when the dialog is closed and opened again.
  await drag(page, [50, 100], [350, 100])
  await press(page, '编辑')
  await page.getByLabel('白板标题').fill('生字')
  await press(page, '确定')
  await expect(page.getByLabel('白板名称').locator(':checked')).toHaveText('生字')
  await drag(page, [50, 150], [350, 150])
  await close(page)
  await press(page, '白板')
  await save(page)
  const [{ Picfilename }] = await post('author', 'whiteboard/getwhiteboards')
  // Each height stands for one stage: 50 was saved first, 100 went through renaming and 150
  // through closing. Nothing has been drawn at 200 yet.
  expect((await inspect(page, Picfilename, [[200, 50], [200, 100], [200, 150], [200, 200]])).ink).toEqual([true, true, true, false])

  // This stroke is the unsaved work that 取消 asks about. Staying keeps the chosen board, and 不保存
  // goes back to no choice at all.
  await drag(page, [50, 200], [350, 200])
  await press(page, '取消')
  await stay(page)
  await expect(page.getByLabel('白板名称').locator(':checked')).toHaveText('生字')
  await press(page, '取消')
  await press(page, '不保存')
  await expect(page.getByLabel('白板名称').locator(':checked')).toHaveText('选择白板')

  await press(page, '菜单')
  await press(page, '退出登录')
  await expect(page.getByRole('link', { name: '登录' })).toBeVisible()
  await press(page, '白板')
  // A list of texts has to match in number and order, so an additional command for a guest would
  // fail here.
  await expect(board(page).locator('.mode-commands button')).toHaveText(['下载', '页面', '打印'])
  await expect(page.locator('.sheet-view .bitmap')).toBeHidden()
})

// prettier-ignore
test.extend({ hasTouch: true })('undo takes back a finger\'s strokes and the box before them, one at a time', async ({ page, signIn }) => {
  await signIn('author')
  await press(page, '白板')
  await press(page, '矩形')
  await drag(page, [50, 50], [350, 200])
  await press(page, '画笔')
  const origin = (await page.locator('.sheet-view').boundingBox())!
  // Playwright's own touchscreen can only tap, so moving fingers are sent over the DevTools
  // protocol.
  const devtools = await page.context().newCDPSession(page)
  for (const y of [80, 120, 160]) {
    const touch = (type: 'touchStart' | 'touchMove', x: number) =>
      devtools.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: origin.x + x, y: origin.y + y }] })
    await touch('touchStart', 100)
    for (let x = 120; x <= 300; x += 20) await touch('touchMove', x)
    // The protocol expects an empty list of points when the last finger is lifted.
    await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
  // Changing the tool after three quick strokes must not merge them into a single step.
  await press(page, '箭头')
  // In the order of drawing: a spot on the left edge of the box, then one on each stroke. Popping
  // from the end therefore follows the order in which undo works.
  const left: Spot[] = [[50, 100], [200, 80], [200, 120], [200, 160]]
  const undone: Spot[] = []
  await expectInk(page, left)
  while (left.length) {
    // In the first round [200, 160] moves to `undone`, and the other three spots must still have
    // ink. The box is the last to go.
    undone.push(left.pop()!)
    await press(page, '撤销')
    await expectInk(page, left, undone)
  }
})

test.extend({ deviceScaleFactor: 2 })('a sharp screen shows a turned drawing as large as before', async ({ page, signIn }) => {
  await signIn('author')
  await press(page, '白板')
  await drag(page, [50, 50], [350, 50])
  await press(page, '直线')
  await tab(page, '调整')
  // Measured before the flip, as the reference for both the place of the ink and the width.
  const { width, height } = (await page.locator('.sheet-view').boundingBox())!
  await press(page, '上下翻转')
  await expectInk(page, [[200, height - 50]], [[200, 50]])
  // If device pixels were taken for CSS pixels, a scale factor of 2 would change the width of the
  // sheet here.
  await expect(page.locator('.sheet-view')).toHaveCSS('width', `${width}px`)
})

test('a guest puts a picture of the library on his board, and softens what he has drawn', async ({ page }) => {
  await page.goto('/')
  await press(page, '白板')
  await setNumbers(page, { 画笔粗细: 40 })
  // A pen 40 thick covers the heights 205 to 245 around 225. That leaves [350, 201] just above the
  // stroke, free of ink until something softens its edge.
  await drag(page, [20, 225], [380, 225])
  await tab(page, '绘图尺')
  await expectAccessible(page)
  await press(page, '图库')
  await page.getByRole('dialog', { name: '选择图片' }).getByText('小兔').click()
  // What is to be pasted has to arrive first.
  await expect(async () => {
    await press(page, '粘贴')
    await expectInk(page, [[150, 100]], [[350, 201]])
  }).toPass()

  await drag(page, [150, 100], [250, 150])
  // Ink at [350, 201], 4 pixels above the former edge, can be seen once the softened copy is
  // pasted. The commands are repeated together until that shows.
  await expect(async () => {
    for (const command of ['复制', '模糊', '粘贴']) await press(page, command)
    await expectInk(page, [[350, 201]])
  }).toPass()
})

// prettier-ignore
test('an empty board gets the window on request, a poem is pasted whole, and the ruler stays beside the pen', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1920, height: 1080 })
  await signIn('author')
  await press(page, '白板')
  const width = async () => (await page.locator('.sheet-view').boundingBox())!.width
  // 400 is the width of an empty board; later tests use it to recognise a sheet that has not
  // changed yet.
  await expect.poll(width).toBe(400)
  await press(page, '最大化')
  await tab(page, '调整')
  await press(page, '基本窗口')
  await expect.poll(width).toBeGreaterThan(1500)
  await tab(page, '绘图尺')
  await expect(page.locator('.overlay-box')).toBeVisible()
  await press(page, '文字')
  await page.getByRole('textbox', { name: '文字' }).fill('床前明月光\n疑是地上霜')
  await page.keyboard.press('Escape')
  // Five letters of 96 pixels make 480, so a box wider than that holds a whole line.
  await expect.poll(async () => (await page.locator('.overlay-box').boundingBox())!.width).toBeGreaterThan(480)
  await press(page, '粘贴')
  // 5 letters of 96 pixels in each line.
  const inkIn = (left: number, top: number) =>
    page.locator('.sheet-view .bitmap').evaluate(
      (canvas: HTMLCanvasElement, [x, y]) =>
        canvas
          .getContext('2d')!
          .getImageData(x!, y!, 80, 80)
          .data.some((value, i) => i % 4 === 3 && value > 200),
      [left, top],
    )
  // The fifth letter lies at about 384 to 480, so both blocks at 390 test the end of a line, one
  // for each line. The block at 600 is past the text and has to stay empty.
  await expect.poll(() => Promise.all([inkIn(390, 20), inkIn(390, 130), inkIn(600, 20)])).toEqual([true, true, false])
  await tab(page, '写画')
  await expect(page.locator('.overlay-box')).toBeVisible()
})

test('a picture of a page that was drawn on and downloaded is not asked about', async ({ page, post, signIn }) => {
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, writingLesson())}`)
  await press(page, '截图')
  await expect(board(page)).toBeVisible()
  await drag(page, [50, 50], [350, 50])
  // The listener has to exist before the click, or the download could begin unheard.
  const download = page.waitForEvent('download')
  await press(page, '下载')
  await download
  await expect(page.getByText('图片下载成功！')).toBeVisible()
  // Passes only if the download counts as having saved the drawing, since a question would keep
  // the board open.
  await close(page)
})

test('a long scribble on a photograph is painted in seconds, and moves nothing around it', async ({ page, signIn }) => {
  await signIn('author')
  await press(page, '白板')
  // The lines run from top to bottom, so any row of the untouched picture equals any other with
  // the same left edge. The comparison of rows below depends on this.
  const lines = Array.from({ length: 40 }, (_, i) => `<path d="M${100 * i},0 V3000" stroke="#000" stroke-width="9"/>`).join('')
  const svg = Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="4000" height="3000">${lines}</svg>`)
  await choose(page, '上传', { name: '线.png', mimeType: 'image/png', buffer: await sharp(svg).png().toBuffer() })
  // The sheet leaves its empty width of 400 pixels once the picture has arrived; measuring earlier
  // would give the wrong origin.
  await expect(page.locator('.sheet-view')).not.toHaveCSS('width', '400px')
  await page.getByText('手写板', { exact: true }).click()
  const { x, y } = (await page.locator('.sheet-view').boundingBox())!
  await page.mouse.move(x + 20, y + 20)
  await page.mouse.down()
  // 50 sweeps of 20 moves each make 1000 events. They alternate between 500 and 20 from the left
  // and go down by 8 each time, from 20 to 412, so row 200 is crossed and row 600 is not.
  for (let i = 0; i < 50; i++) await page.mouse.move(x + (i % 2 ? 20 : 500), y + 20 + 8 * i, { steps: 20 })
  await page.mouse.up()
  await press(page, '直线')
  // Right of the ink, where it was painted over, the lines are the same as below.
  await expect
    .poll(() =>
      page.locator('.sheet-view').evaluate((sheet) => {
        // Relies on the order in the document: the picture's canvas first, then the pad that holds
        // strokes until they are painted into it.
        const [bitmap, pad] = [...sheet.querySelectorAll('canvas')].map((canvas) => canvas.getContext('2d')!)
        const row = (left: number, top: number) => bitmap!.getImageData(left, top, 200, 1).data.join()
        return {
          waits: pad!.getImageData(100, 200, 200, 200).data.some(Boolean),
          hasInk: row(100, 200) !== row(100, 600),
          keepsLines: row(510, 200) === row(510, 600),
        }
      }),
    )
    .toEqual({ waits: false, hasInk: true, keepsLines: true })
})

// prettier-ignore
test('another picture asks for the drawing, can be taken back, and is stored only with 保存', async ({ page, post, signIn }) => {
  await signIn('author')
  await press(page, '白板')
  await drag(page, [50, 50], [350, 50])
  await press(page, '保存')
  await page.getByLabel('白板标题').fill('板书')
  await press(page, '确定')
  await expect(page.getByText('上传图片成功！')).toBeVisible()
  // The file name at the server is the measure of whether anything was stored behind the user's
  // back.
  const stored = async () => (await post('author', 'whiteboard/getwhiteboards'))[0].Picfilename
  const before = await stored()

  await drag(page, [50, 100], [350, 100])
  const file = { name: '黄.png', mimeType: 'image/png', buffer: await yellow() }
  await choose(page, '上传', file)
  await stay(page)
  // The new picture was declined, so the saved stroke and the unsaved one are both still there,
  // and [200, 150] shows none of the yellow.
  await expectInk(page, [[200, 50], [200, 100]], [[200, 150]])
  await choose(page, '上传', file)
  await press(page, '不保存')
  // The yellow picture is opaque and counts as ink, so this spot tells that it has replaced the
  // board.
  await expectInk(page, [[200, 150]])
  await press(page, '撤销')
  // Undo has to bring back the stroke at 100 as well, although its loss was accepted with 不保存.
  await expectInk(page, [[200, 50], [200, 100]], [[200, 150]])
  expect(await stored()).toBe(before)

  // Room for more stretches nothing, and the board comes back with it.
  await tab(page, '调整')
  await press(page, '基本窗口')
  await tab(page, '写画')
  await expectInk(page, [[200, 50], [200, 100]], [[200, 150]])
  await save(page)
  const size = async () => (await page.locator('.sheet-view').boundingBox())!.width
  const width = await size()
  expect(width).toBeGreaterThan(420)
  // `save` waits for the upload alone, and the record with the board's width may be updated later,
  // hence the poll.
  await expect.poll(async () => (await post('author', 'whiteboard/getwhiteboards'))[0].Width0).toBe(width)
  await page.reload()
  await press(page, '白板')
  await page.getByLabel('白板名称').click()
  await page.getByRole('option', { name: '板书' }).click()
  // After the reload nothing is left in the page's memory, so ink and width have to come from what
  // was stored.
  await expectInk(page, [[200, 50], [200, 100]], [[200, 150]])
  expect(await size()).toBe(width)
})

// prettier-ignore
test('a board that reaches past its picture pads it, and its sizes come back by a typed template', async ({ page, post, signIn }) => {
  await signIn('author')
  await press(page, '白板')
  await drag(page, [50, 50], [350, 50])
  await tab(page, '绘图尺')
  await tab(page, '调整')
  // Makes the board higher than the picture in it, so the file has to grow at the bottom when it
  // is saved.
  await setNumbers(page, { 白板高度: 900 })
  await press(page, '保存尺寸')
  await page.getByRole('combobox', { name: '选择名称' }).fill('长页')
  // The name is typed, not picked from existing ones; the list offers what was typed as a new
  // option.
  await page.getByRole('option', { name: '长页' }).click()
  await press(page, '确定')
  await expect(page.getByText('更新成功！')).toBeVisible()
  await press(page, '背景尺寸')
  // Part of the name is enough to find the template again.
  await page.getByRole('combobox', { name: '选尺寸' }).fill('长')
  // The list of names may still be closing.
  await page.getByRole('listbox', { name: '选尺寸' }).getByRole('option', { name: '长页' }).click()
  await tab(page, '写画')
  await press(page, '保存')
  await page.getByLabel('白板标题').fill('板书')
  await press(page, '确定')
  await expect(page.getByText('上传图片成功！')).toBeVisible()
  // Saving a second time must not pad or shift anything further.
  await save(page)
  const [{ Picfilename }] = await post('author', 'whiteboard/getwhiteboards')
  // The stroke still lies at 50, which it would not if the picture had been stretched to the
  // height of 900.
  expect(await inspect(page, Picfilename, [[200, 50], [200, 100]])).toEqual({ size: [400, 900], ink: [true, false] })
})

/**
 * Tests further up use it as well. That works because their bodies run after the whole module has
 * been evaluated.
 */
const writingLesson = () => {
  const area = element({ Title: '春', Static: uses.hand, Left0: 10, Width0: 30, Height0: 15 })
  return { itemvs: [lessonPage({ elements: [element({ Title: '写一写' }), area] })] }
}

test('a picture that the owner uploads into a writing area is saved as its background', async ({ page, post, signIn }) => {
  const id = await createLesson(post, writingLesson())
  await signIn('author', `/#/showlessonread?lid=${id}`)
  await press(page, '手写区')
  await press(page, '展开工具')
  // At scale 1 a picture 300 wide is shown 300 pixels wide, which the width check below relies on.
  await setNumbers(page, { 缩放比例: 1 })
  const buffer = await plainPng(300, 200, 'navy')
  await choose(page, '背景上传', { name: '夜.png', mimeType: 'image/png', buffer })
  await expect(page.locator('.sheet-view')).toHaveCSS('width', '300px')
  await press(page, '背景保存')
  await expect(page.getByText('上传图片成功！')).toBeVisible()
  await close(page)
  // The upload is the background of the area and must not appear as something written in it.
  await expect(page.locator('.hand-area .writing')).toHaveCount(0)
  const { Picfilename1 } = (await post('author', 'lesson/getlesson', { body: { id } })).itemvs[0].itemvhands[0]
  expect((await inspect(page, Picfilename1, [[10, 10]])).ink).toEqual([true])

  await press(page, '手写区')
  await expect(board(page)).toBeVisible()
  // Leaving the page by its address has to close the open board too.
  await page.goto('/#/homeuser')
  await expect(board(page)).toBeHidden()
})

// prettier-ignore
test('what a child writes on a writing area at once is on the sheet that opens, and a cleared area can be written on again', async ({
  page,
  post,
  signIn,
}) => {
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, writingLesson())}`)
  const area = page.getByRole('button', { name: '手写区' })
  // Hovering brings the area into view first, so the box measured next stays valid for the raw
  // mouse positions.
  await area.hover({ position: { x: 50, y: 50 } })
  const { x, y } = (await area.boundingBox())!
  // Takes positions on the page and waits for nothing, unlike `drag`, because these strokes have
  // to fall into the time in which the dialog appears.
  const write = async (left: number, top: number, steps: number) => {
    await page.mouse.move(left, top)
    await page.mouse.down()
    await page.mouse.move(left + 100, top, { steps })
    await page.mouse.up()
  }
  // Stretches the opening of the dialog to two seconds, enough to write on it meanwhile.
  await page.addStyleTag({ content: ':root { --el-transition-duration: 2s !important }' })
  await write(x + 50, y + 50, 4)
  // The second stroke is still being drawn when the sheet could open, and the third is written on the sheet while it appears.
  await write(x + 50, y + 100, 300)
  await expect(board(page)).toBeVisible()
  const sheet = (await page.locator('.sheet-view').boundingBox())!
  await write(sheet.x + 50, sheet.y + 30, 4)
  // The third stroke goes from 50 to 150, so spots just inside its ends and in the middle have
  // ink, and 170 is beyond it.
  await expectInk(page, [[52, 30], [100, 30], [148, 30]], [[170, 30]])
  await press(page, '展开工具')
  await setNumbers(page, { 缩放比例: 1 })
  // At scale 1 the sheet has the pixels of the area, so the first two strokes are found where they
  // were written, at heights 50 and 100. The empty spots lie between them and to their right.
  await expectInk(page, [50, 100].flatMap((top): Spot[] => [[52, top], [100, top], [148, top]]), [[100, 75], [200, 50]])
  await press(page, '写好了')
  await expect(area.locator('.writing')).toBeVisible()

  await area.click()
  await press(page, '清空')
  await press(page, '写好了')
  await expect(area.locator('.blank')).toBeVisible()
  // The position measured at the start still holds. The clearing must leave the area ready for a
  // stroke that opens the board by itself.
  await page.mouse.move(x + 50, y + 50)
  await page.mouse.down()
  await page.mouse.move(x + 150, y + 50, { steps: 4 })
  await page.mouse.up()
  await expect(board(page)).toBeVisible()
})

test('the width of the pen and the fold of the tools stay as their user left them', async ({ page, post, signIn }) => {
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, writingLesson())}`)
  const width = page.getByRole('spinbutton', { name: '画笔粗细' })
  await press(page, '手写区')
  await press(page, '展开工具')
  await setNumbers(page, { 画笔粗细: 9 })
  await press(page, '写好了')
  await press(page, '白板')
  // The width was set on a writing area and must hold on the whiteboard too.
  await expect(width).toHaveValue('9')
  await press(page, '收起工具')
  await press(page, '展开工具')
  await close(page)
  await press(page, '手写区')
  // The tools were left unfolded, so the width can be read here without pressing 展开工具 again.
  await expect(page.getByRole('button', { name: '写好了' })).toBeVisible()
  await expect(width).toHaveValue('9')
})

test('a writing area on a fixed page shows the background beneath it', async ({ page, post, signIn }) => {
  const { itemvs } = writingLesson()
  const Picfilecontent = `data:image/png;base64,${(await plainPng(80, 60, 'navy')).toString('base64')}`
  const id = await createLesson(post, { itemvs: itemvs.map((each) => ({ ...each, Bgfixed: 1, Bgheight: 100, Picfilecontent })) })
  await signIn('author', `/#/showlessonread?lid=${id}`)
  await press(page, '手写区')
  const underlay = await page.locator('.sheet-view .paper img').getAttribute('src')
  // The spot [200, 100] is outside the 80 by 60 pixels of the uploaded picture, so the underlay
  // has to show it as large as the page does.
  expect(
    (
      await inspect(page, underlay!, [
        [20, 20],
        [200, 100],
      ])
    ).ink,
  ).toEqual([true, true])
})

// prettier-ignore
test('what a child writes into a writing area is in his record, where his teacher sees it', async ({ page, post, people, signIn }) => {
  const lid = await createLesson(post, writingLesson())
  await post('author', 'selectlesson/insertselectlesson', { body: { ids: lid, userid: people.student.ID } })
  await signIn('student', `/#/showlessonread?lid=${lid}`)
  const writing = page.locator('.hand-area .writing')
  await press(page, '手写区')
  // Finishing an empty sheet must not leave a writing on the area.
  await press(page, '写好了')
  await expect(board(page)).toBeHidden()
  await expect(writing).toHaveCount(0)

  await press(page, '手写区')
  // The pen is thick enough for a character.
  await press(page, '展开工具')
  await setNumbers(page, { 缩放比例: 1 })
  // Between here and the return of the connection, the writing has to be kept by the page itself,
  // without an upload.
  await page.context().setOffline(true)
  await drag(page, [50, 50])
  await drag(page, [50, 120], [330, 120])
  await close(page)
  await expect(writing).toBeVisible()
  await page.context().setOffline(false)
  await press(page, '保存成绩')
  await page.getByLabel('记录标题').fill('作业')
  await page.getByLabel('记录标题').press('Enter')
  await expect(page.getByText('成绩保存成功！')).toBeVisible()

  await signIn('author', `/#/showlessonread?lid=${lid}&from=kidmgmt&userid=${people.student.ID}`)
  // The dab and the stroke are both expected, so a mere dot counts as writing. [200, 50] is level
  // with the dab but far from either.
  expect((await inspect(page, (await writing.getAttribute('src'))!, [[50, 50], [200, 120], [200, 50]])).ink).toEqual([true, true, false])
  // Without the record, what was written stays for the next one.
  await press(page, '查看成绩')
  await press(page, '不选')
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(writing).toBeVisible()
})
