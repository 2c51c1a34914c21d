/*
 * Drives the lesson list in a browser, signed in as author or administrator, and checks what it
 * shows, what it sends and what the server holds afterwards. Lessons are first put in place
 * through `post`, which calls the endpoints directly, so that a test clicks only through the part
 * it is about. `fillFolder` gives the folder and the lesson ids that later steps tick, open or
 * compare. Where the screen can't show the outcome, `recordBodies` or a later read of the lessons
 * does. Listeners, routes and waits for an event must stand before the click that sets them off,
 * or the event is missed.
 */
import { randomBytes } from 'node:crypto'
import { gunzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { displays } from '../records/item0'
import { feeKinds, type Lesson, lessonTypes, orientations } from '../records/lesson'
import { expectAccessible } from './accessibility'
import { click, pdf, tick } from './actions'
import { expect, test as base } from './start'

/** `fillFolder` creates a folder of the author's with `count` lessons, ordered 10, 20, 30. */
const test = base.extend<{ fillFolder(count: number, more?: object): Promise<{ folder: number; ids: number[] }> }>({
  // The lessons are inserted one after another, so `ids[0]` belongs to 第1课 and `ids[i]` to the
  // lesson with `seq` 10 * (i + 1). With a count of 0 the folder stays empty and `ids` too.
  fillFolder: ({ post, people }, use) =>
    use(async (count, more) => {
      const root = await post('author', 'user/getusertree', { body: { id: people.author.ID } })
      const { id: folder } = await post('author', 'sys/insertsys', { body: { pid: root, title: '识字' } })
      const ids: number[] = []
      for (let i = 1; i <= count; i++) {
        // `more` is spread last, so a test can also override the title, the folder or the order
        // given here.
        const body = { title: `第${i}课`, classify: folder, seq: 10 * i, ...more }
        ids.push((await post('author', 'lesson/insertlesson', { body })).id)
      }
      return { folder, ids }
    }),
})

/** Records the bodies of the page's requests to an endpoint. */
function recordBodies(page: Page, endpoint: string) {
  // The array is returned at once and grows while the page runs. Call this before the click whose
  // requests matter, and compare only once the page shows that they were sent.
  const bodies: Record<string, unknown>[] = []
  page.on('request', (request) => {
    // Query parameters and JSON body are merged into one record, the body winning where both have
    // a key. Parameters are strings, so an id from the query has to be compared as a string. A
    // request without a body adds nothing to its parameters.
    if (request.url().includes(endpoint))
      bodies.push({ ...Object.fromEntries(new URL(request.url()).searchParams), ...request.postDataJSON() })
  })
  return bodies
}

// The place comes from the ticked lesson: the second has `seq` 20 and the one behind it 30, so the
// new one gets the middle, 25.
test('a new lesson stands behind the one ticked, in the folder chosen', async ({ page, signIn, people, fillFolder }) => {
  const { folder, ids } = await fillFolder(3)
  await signIn('author', `/#/lessonmgmt?cid=${people.author.ID}`)
  const made = recordBodies(page, 'lesson/insertlesson')
  await click(page, '新建')
  await expect(page.getByText('请选择一个目录！')).toBeVisible()

  // Before this click no folder is chosen, and the button answers with a request to choose one
  // instead of the dialog.
  await page.getByRole('tree').getByText('识字').click()
  await tick(page, ids[1]!)
  // The dialog is cancelled and opened again without a new tick, so the 25 below also shows that
  // cancelling leaves the ticked lesson in force.
  await click(page, '新建')
  await click(page, '取消')
  await click(page, '新建')
  await click(page, '确定')
  await expect(page.getByText('请填写标题！')).toBeVisible()
  await page.getByRole('dialog').getByLabel('标题', { exact: true }).fill('甲')
  await click(page, '确定')
  await expect(page.getByRole('cell', { name: '甲' })).toBeVisible()
  // Comparing the whole array proves that there was one request: neither the cancelled dialog nor
  // the one without a title sent anything.
  expect(made).toEqual([
    expect.objectContaining({
      title: '甲',
      classify: folder,
      seq: 25,
      type: lessonTypes.combined,
      col2: 4,
      agefrom: 2,
      ageto: 10,
      ptid: '9',
      atid: '3',
    }),
  ])
})

// The address already names the folder and its second page, where 第11课 stands alone. The extra
// lesson is inserted without the page's knowledge, so only a fresh read after the click can bring
// it up.
test('a click on the folder shown lists it anew', async ({ page, signIn, people, post, fillFolder }) => {
  const { folder } = await fillFolder(11)
  await signIn('author', `/#/lessonmgmt?cid=${people.author.ID}&treeid=${folder}&lpagesize=10&lcurrentpage=2`)
  await expect(page.getByRole('cell', { name: '第11课' })).toBeVisible()
  await post('author', 'lesson/insertlesson', { body: { title: '第0课', classify: folder } })
  await page.locator('.el-tree').getByText('识字').click()
  await expect(page.getByRole('cell', { name: '第0课' })).toBeVisible()
})

// Holds back the answer to the second read of the list, to look at the page in the time between
// the click and the answer.
test('while another folder is read, nothing moves and no former lesson stands under its name', async ({
  page,
  signIn,
  people,
  fillFolder,
}) => {
  const { folder } = await fillFolder(11)
  await signIn('author', `/#/lessonmgmt?cid=${people.author.ID}&treeid=${folder}`)
  const lesson = page.getByRole('cell', { name: '第1课', exact: true })
  await expect(lesson).toBeVisible()
  const button = page.getByRole('button', { name: '新建', exact: true })
  const place = await button.boundingBox()
  // The executor of a promise runs at once, so `answer` is the resolver by the next line; the
  // empty function only gives the variable a value until then.
  let answer = () => {}
  const reply = new Promise<void>((resolve) => (answer = resolve))
  // Set after the first folder is shown, so that its own read isn't held. Each later `getlessons`
  // waits for `answer()` and then goes on to the server unchanged.
  await page.route(/getlessons/, async (route) => {
    await reply
    await route.continue()
  })
  await page.getByRole('tree').getByText('未分类').click()
  await expect(page.getByRole('heading', { name: '课程管理：未分类' })).toBeVisible()
  await expect(lesson).toBeHidden()
  // The position is compared twice, here with the list still pending and again after the answer,
  // so neither the waiting state nor the empty folder's text may shift the button.
  expect(await button.boundingBox()).toEqual(place)
  answer()
  await expect(page.getByText('做第一课吧！')).toBeVisible()
  expect(await button.boundingBox()).toEqual(place)
})

// The student's single stored result is the 1 in the warning.
test('deleting a lesson warns of the records lost with it; its menu opens again when that is declined', async ({
  page,
  signIn,
  post,
  people,
  fillFolder,
}) => {
  const { ids } = await fillFolder(1)
  // The lesson is handed to the student first, and the student then stores a result for it.
  await post('author', 'selectlesson/insertselectlesson', { body: { ids, userid: people.student.ID } })
  await post('student', 'lesson/insertresult', { body: { lessonid: ids[0], result: '[]' } })
  await signIn('author', `/#/lessonmgmt?cid=${people.author.ID}`)
  await page.getByRole('row', { name: '第1课' }).getByRole('button', { name: '编辑' }).click()
  const menu = page.getByRole('dialog', { name: '选择操作：第1课' })
  await menu.getByRole('button', { name: '删除' }).click()
  await expect(page.getByText('孩子们的 1 条学习记录会一起删除')).toBeVisible()
  await page.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '取消' }).click()
  await expect(page.getByRole('dialog', { name: '提示' })).toBeHidden()
  // The row's button isn't clicked again: the menu has to be usable by itself once the question is
  // declined.
  await menu.getByRole('button', { name: '删除' }).click()
  await page.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '确定' }).click()
  // The folder held one lesson, so the invitation to make a first one shows that it is gone.
  await expect(page.getByText('点“新建”，做第一课吧！')).toBeVisible()
  await expect(menu).toBeHidden()
})

// Three ticked lessons pass through one dialog in turn: the first is confirmed unchanged, the
// second is typed into but cancelled, the third is changed and confirmed.
test('lessons are edited one after another; one is skipped', async ({ page, signIn, people, fillFolder }) => {
  const { ids } = await fillFolder(3)
  await signIn('author', `/#/lessonmgmt?cid=${people.author.ID}`)
  for (const id of ids) await tick(page, id)
  // Recording starts once the rows are ticked, hence after the list was read, so `loads` counts
  // only what the editing causes.
  const saved = recordBodies(page, 'lesson/updatelesson')
  const loads = recordBodies(page, 'lesson/getlessons')

  await page.locator('footer').getByRole('button', { name: '编辑', exact: true }).click()
  const title = page.getByRole('dialog').getByLabel('标题', { exact: true })
  for (const [lesson, answer] of [
    ['第1课', '确定'],
    ['第2课', '取消'],
    ['第3课', '确定'],
  ] as const) {
    // The same title field serves each lesson. Waiting for the next lesson's title keeps the text
    // from being typed into the one before.
    await expect(title).toHaveValue(lesson)
    if (lesson !== '第1课') await title.fill('古诗')
    await click(page, answer)
  }
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page.locator('tr.ticked')).toHaveCount(0)
  // Of the first nothing was changed, and of the last its title.
  expect(saved).toEqual([{ id0: String(ids[2]), title: '古诗' }])
  // The list is read again once for the whole round, not after each lesson.
  expect(loads).toHaveLength(1)
})

// The lesson is deleted through the endpoint while its dialog is open, so the update has nothing
// to change and fails. The dialog must stay with 乙 in it.
test('a refused save keeps what was typed', async ({ page, signIn, people, post, fillFolder }) => {
  const { ids } = await fillFolder(1)
  await signIn('author', `/#/lessonmgmt?cid=${people.author.ID}`)
  await tick(page, ids[0]!)
  await page.locator('footer').getByRole('button', { name: '编辑', exact: true }).click()
  const title = page.getByRole('dialog').getByLabel('标题', { exact: true })
  await title.fill('乙')
  await post('author', 'lesson/deletelessons', { body: ids })
  await click(page, '确定')
  await expect(page.getByText('更新失败！')).toBeVisible()
  await expect(title).toHaveValue('乙')
})

// The two lessons are made to differ in both kinds of fields: those that the batch levels and
// those that it must leave alone.
test('lessons that are edited together get the look shown of the first, and keep their own type, price and contents', async ({
  page,
  signIn,
  post,
  fillFolder,
}) => {
  const { folder, ids } = await fillFolder(2, { isize3: 33 })
  const own = { type: lessonTypes.steps, feeid: feeKinds.premium, price: 50, txtpic0: displays.picture, quo: 1, col2: 3 }
  // Only the second lesson gets these values. Its `isize3` of 5 and `protect` of 1 must give way
  // to the first one's 33 and 0, while the fields in `own` must survive.
  await post('administrator', 'lesson/updatelesson', { body: { ...own, isize3: 5, protect: 1 }, query: { id0: ids[1]! } })
  await signIn('administrator', '/#/lessonmgmt')
  for (const id of ids) await tick(page, id)
  await choose(page, '批量', '批量编辑')
  await expectAccessible(page)
  await page.getByText('横屏').click()
  await click(page, '批量更新')
  await expect(page.getByRole('dialog')).toBeHidden()
  // 33 and 0 are the first lesson's values as the dialog shows them; landscape is the one setting
  // changed by hand. Both lessons must end with the three.
  const look = { Isize3: 33, Protect: 0, Orient: orientations.landscape }
  const kept = { Type: lessonTypes.steps, Feeid: feeKinds.premium, Price: 50, Txtpic0: displays.picture, Quo: 1, Col2: 3 }
  // Matching against an array also fixes its length and order, so no lesson is added or lost by
  // the batch.
  expect(await post('administrator', 'lesson/getlessons', { body: { classify: folder } })).toMatchObject([
    { ...look, Title: '第1课', Type: lessonTypes.combined, Feeid: feeKinds.free },
    { ...look, ...kept, Title: '第2课' },
  ])
})

// Twelve lessons at ten a page leave 第11课 and 第12课 on the second page.
test('the way back from a lesson finds the folder, the page and its size again', async ({ page, signIn, people, fillFolder }) => {
  await fillFolder(12)
  await signIn('author', `/#/lessonmgmt?cid=${people.author.ID}&lpagesize=10`)
  await page.locator('.el-tree').getByText('识字').click()
  await page.locator('.el-pager').getByText('2').click()
  const last = page.getByRole('row', { name: '第12课' })
  await last.getByRole('button', { name: '编辑' }).click()
  await click(page, '内容')
  await expect(page.getByRole('heading', { name: '课程：第12课' })).toBeVisible()
  await page.locator('footer').getByRole('button', { name: '返回' }).click()
  await expect(page.getByRole('heading', { name: '课程管理：识字' })).toBeVisible()
  await expect(last).toBeVisible()
  // Two lessons and the heading row make three. A return to the first page, or with another page
  // size, would give a different count.
  await expect(page.getByRole('row')).toHaveCount(3)
})

/** Chooses from a menu. */
async function choose(page: Page, menu: string, command: string) {
  // The name is matched exactly, so a command isn't confused with a longer one that contains it.
  await click(page, menu)
  await page.getByRole('menuitem', { name: command, exact: true }).click()
}

test.describe('on a tablet', () => {
  // Touch has to be set for the browser context, so the tablet tests have a group of their own.
  test.use({ viewport: { width: 1024, height: 768 }, hasTouch: true })

  test('a table that is too wide becomes cards, which hide nothing, and a swipe turns their page', async ({
    page,
    signIn,
    fillFolder,
  }) => {
    await fillFolder(11)
    await signIn('administrator', '/#/lessonmgmt?lpagesize=10')
    await expect(page.getByRole('cell', { name: '第1课' })).toBeVisible()
    await expect(page.getByLabel('请稍候')).toBeHidden()
    // Raw touch events are sent through the browser's debugging protocol, since a mouse drag would
    // not produce them. This works in Chromium only.
    const finger = await page.context().newCDPSession(page)
    // Moves one finger 300 pixels to the left at the height of the text: a `touchStart` at x =
    // 900, thirty moves of 10 pixels down to 600, and a `touchEnd`, which carries no points
    // because the finger has left.
    async function swipeOver(text: string) {
      const { y } = (await page.getByText(text).first().boundingBox())!
      for (let x = 900; x >= 600; x -= 10) {
        const type = x < 900 ? 'touchMove' : 'touchStart'
        await finger.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x, y: y + 10 }] })
      }
      await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    }
    const table = page.locator('.data-table')
    // Equal scroll and client widths mean that nothing sticks out sideways.
    expect(await table.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0)
    await expect(table.locator('[data-label=顺序]:visible').first()).toBeInViewport()
    await swipeOver('第1课')
    // At ten a page the eleventh lesson is on the second page, so seeing it proves that the swipe
    // turned the page.
    await expect(page.getByRole('cell', { name: '第11课' })).toBeVisible()

    // Held upright, the tablet has no room for the folders beside the list.
    await expect(page.getByRole('tree')).toBeVisible()
    await page.setViewportSize({ width: 768, height: 1024 })
    await expect(page.getByRole('tree')).toBeHidden()
  })
})

// Makes two lessons from page ranges of one PDF, downloads them, uploads the file into a second
// folder and compares both sets down to the bytes of their pictures.
test('a document becomes lessons, which travel to another folder as a file', async ({
  page,
  signIn,
  people,
  post,
  fillFolder,
  server,
}) => {
  const { folder } = await fillFolder(0)
  const root = await post('author', 'user/getusertree', { body: { id: people.author.ID } })
  const { id: other } = await post('author', 'sys/insertsys', { body: { pid: root, title: '古诗' } })
  // The list is read for the ids and each lesson then by itself, with its pages in `itemvs`.
  // `Promise.all` keeps the order of the list, so two folders can be compared position by
  // position.
  const lessonsIn = async (classify: number) => {
    const rows: Lesson[] = await post('author', 'lesson/getlessons', { body: { classify } })
    return Promise.all(rows.map(({ ID }): Promise<Lesson> => post('author', 'lesson/getlesson', { body: { id: ID } })))
  }
  await signIn('author', `/#/lessonmgmt?cid=${people.author.ID}&treeid=${folder}`)
  await choose(page, '文件', '从PDF文件新建')
  // Title goes into the last title field but pages into the given row, so fill a row before adding
  // the next one.
  const range = async (row: number, title: string, from: number, to: number) => {
    await page.getByPlaceholder('标题').last().fill(title)
    await page.getByPlaceholder('开始页码').nth(row).fill(String(from))
    await page.getByPlaceholder('结束页码').nth(row).fill(String(to))
  }
  // A range from 5 to 3 is refused, and the focus goes to the start page for correction.
  await range(0, '甲', 5, 3)
  await click(page, '上传PDF文件')
  await expect(page.getByText('开始页码不能大于结束页码！')).toBeVisible()
  await expect(page.getByPlaceholder('开始页码')).toBeFocused()
  await range(0, '甲', 1, 10)
  await click(page, '添加')
  // Ranges may overlap: pages 9 and 10 are in both lessons, which get 10 and 2 pages.
  await range(1, '乙', 9, 10)
  const document = page.waitForEvent('filechooser')
  await click(page, '上传PDF文件')
  await (await document).setFiles(pdf(10))
  await expect(page.getByRole('cell', { name: '乙' })).toBeVisible()
  const made = await lessonsIn(folder)
  expect(made.map(({ Title, itemvs }) => [Title, itemvs!.length])).toEqual([
    ['甲', 10],
    ['乙', 2],
  ])

  await page.getByLabel('全选').click()
  const saved = page.waitForEvent('download')
  await choose(page, '文件', '下载')
  await click(page, '不下载链接图片')
  await click(page, '不下载学习记录')
  await click(page, '确定')
  const file = await saved
  // The suggested name carries the first title and the ids of both lessons, joined by a comma.
  expect(file.suggestedFilename()).toBe(`课件文件：甲 等（${made.map(({ ID }) => ID).join()}）.vorn`)

  await page.locator('.el-tree').getByText('古诗').click()
  const chooser = page.waitForEvent('filechooser')
  await choose(page, '文件', '上传')
  // The download is saved under a name with the ending of a lesson file in the test's own output
  // folder, and uploaded from there.
  const path = test.info().outputPath('lessons.vorn')
  await file.saveAs(path)
  await (await chooser).setFiles(path)
  await expect(page.getByRole('cell', { name: '乙' })).toBeVisible()

  const pictures = async (lessons: Lesson[]) => {
    const locations = lessons.flatMap(({ itemvs }) =>
      itemvs!.flatMap((item) => item.itemvstatics!.map(({ Picfilename }) => Picfilename)),
    )
    return Promise.all(
      locations.map(async (location) => Buffer.from(await (await fetch(new URL(location, server))).arrayBuffer())),
    )
  }
  const taken = await lessonsIn(other)
  expect(taken.map(({ Title, itemvs }) => [Title, itemvs!.length])).toEqual(
    made.map(({ Title, itemvs }) => [Title, itemvs!.length]),
  )
  // No id recurs, so the upload made new lessons and didn't move the old ones.
  expect(taken.every(({ ID }) => made.every((lesson) => lesson.ID !== ID))).toBe(true)
  const [before, after] = [await pictures(made), await pictures(taken)]
  // One picture for each page, 10 + 2. The count also keeps the comparison below from passing on
  // two empty lists.
  expect(before).toHaveLength(12)
  expect(after).toEqual(before)
})

test('the Android app is handed a lesson file in pieces, each character whole', async ({
  page,
  signIn,
  people,
  post,
  fillFolder,
}) => {
  // The first character takes two UTF-16 units and four bytes in UTF-8, so it breaks if text is
  // split or encoded unit by unit.
  const { ids } = await fillFolder(1, { content: '𠮷野家' })
  const [lesson]: Lesson[] = await post('author', 'lesson/getlessons', { body: { id: ids[0] } })
  // Random pixels hardly compress, neither as PNG nor in the zipped file. The 3 * 1100² =
  // 3,630,000 bytes therefore keep the file large enough to need a second piece.
  const noise = sharp(randomBytes(3 * 1100 ** 2), { raw: { width: 1100, height: 1100, channels: 3 } })
  const file = new File([await noise.png().toBuffer()], '封面.png')
  await post('author', 'pic/uploadpicture', { form: { ids: lesson!.Picid0, file } })

  const pieces: { base64: string; last: boolean }[] = []
  // This must precede the script below, which takes `takePiece` from the window as the page
  // starts. Calls to it run here in the test and fill `pieces`.
  await page.exposeFunction('takePiece', (base64: string, last: boolean) => pieces.push({ base64, last }))
  await page.addInitScript(() => {
    const { takePiece } = window as unknown as { takePiece(base64: string, last: boolean): void }
    window.AndroidInterface = { startFileWrite() {}, writeFileChunk: (_, base64, last) => takePiece(base64, last) }
  })
  await signIn('author', `/#/lessonmgmt?cid=${people.author.ID}`)
  await tick(page, ids[0]!)
  await choose(page, '文件', '分享')
  for (const answer of ['不下载链接图片', '不下载学习记录', '确定']) await click(page, answer)
  // The pieces arrive one by one after the last click, so wait for the one marked as last.
  await expect.poll(() => pieces.at(-1)?.last).toBe(true)
  expect(pieces.map(({ last }) => last)).toEqual([false, true])
  // Each piece is base64 of its own and may end in padding, so each is decoded before the bytes
  // are joined and unzipped.
  const text = gunzipSync(Buffer.concat(pieces.map(({ base64 }) => Buffer.from(base64, 'base64')))).toString()
  expect(JSON.parse(text)).toMatchObject([{ Content: '𠮷野家' }])
})

// A search that finds nobody must also drop the user found before it. Otherwise confirming after
// `nobody` would silently take 王老师.
test('only the user whom the last search found becomes the rights holder', async ({ page, signIn, fillFolder }) => {
  const { ids } = await fillFolder(1)
  await signIn('administrator', '/#/lessonmgmt')
  await tick(page, ids[0]!)
  await page.locator('footer').getByRole('button', { name: '编辑', exact: true }).click()
  await page.getByText('更多设置').click()
  await expectAccessible(page)
  await page.getByRole('dialog').getByLabel('费用').selectOption('精品')
  await click(page, '选择用户')
  const picker = page.getByRole('dialog', { name: '请输入用户名查找用户' })
  const search = async (name: string) => {
    await picker.getByPlaceholder('用户名').fill(name)
    await picker.getByPlaceholder('用户名').press('Enter')
  }
  await search('author')
  await expect(picker.getByText('王老师')).toBeVisible()
  await search('nobody')
  await expect(page.getByText('找不到用户！')).toBeVisible()
  // The failed search leaves its text in the field, marked invalid and focused, ready to be
  // corrected.
  await expect(picker.locator('[aria-invalid=true]:focus')).toHaveValue('nobody')
  await picker.getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('请选择用户！')).toBeVisible()
  await search('author')
  await expect(picker.getByText('王老师')).toBeVisible()
  await picker.getByRole('button', { name: '确定' }).click()
  await expect(page.getByRole('button', { name: '王老师（2）' })).toBeVisible()
})
