/*
 * Exercises file hand-over, saving and link sharing inside fake device shells, which addInitScript
 * installs before the page's own scripts run. The tests bring files in through the shell or the 打开
 * button, then check both what the user sees and the calls that the shell noted in
 * window.bridgeCalls. The init script runs again at each page load and starts that list afresh, so
 * a check covers only the calls since the last load.
 */
import { gunzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import { type Lesson, lessonTypes, orientations } from '../records/lesson'
import { choose, click } from './actions'
import { androidApp } from './deviceShells'
import { createLesson, element, lessonPage } from './reader/lessons'
import { expect, test } from './start'

/**
 * The element's text occurs once in each file, so counting it in a saved file tells how many
 * lessons arrived whole. As `more` is spread last, it can replace any field, even Title.
 */
const textOf = (Title: string, more: Partial<Lesson> = {}) =>
  JSON.stringify([
    { ID: 5, Type: lessonTypes.combined, Title, itemvs: [lessonPage({ elements: [element({ Title: '𠮷野家' })] })], ...more },
  ])
/**
 * All events are sent within one evaluate, with no pause between them, so the later files arrive
 * while the first is still being dealt with.
 */
const handOver = (page: Page, ...paths: string[]) =>
  page.evaluate((given) => {
    for (const filePath of given) dispatchEvent(new CustomEvent('fileReceived', { detail: { filePath } }))
  }, paths)
const dialog = (page: Page) => page.getByRole('dialog')
/**
 * Matching by prefix lets '!' gather every refused call, whatever its name.
 */
const calls = (page: Page, name: string) =>
  page.evaluate((wanted) => window.bridgeCalls.filter((call) => String(call[0]).startsWith(wanted)), name)

test('files handed over during a lesson wait for its end, and all arrive', async ({ page, signIn, post }) => {
  const lid = await createLesson(post, {
    Orient: orientations.portrait,
    itemvs: [lessonPage({ Title: '一', elements: [element({ Title: '小草' })] })],
  })
  // 𠮷 takes two UTF-16 units. If it starts at index i, pieces of i + 1 units end the first piece
  // after its first half and begin the second with the other half. The pieces must therefore be
  // joined before they are encoded, or the character is lost. The other two titles are also one
  // unit long, so their files split at the same place.
  const spring = textOf('春')
  await page.addInitScript(androidApp, {
    files: { '/春.vorn': spring, '/夏.vorn': textOf('夏'), '/秋.vorn': textOf('秋') },
    // The rare character lies on the edge of two pieces.
    pieceLength: spring.indexOf('𠮷') + 1,
  })
  await signIn('author', `/#/homeuser`)
  await page.getByLabel('查询条件').waitFor()
  // Changing only the hash keeps the document, and with it the list of calls made so far.
  await page.evaluate((hash) => (location.hash = hash), `/showlessonread?lid=${lid}&from=userlesson`)
  await click(page, '手写')
  await page.locator('.pen-pad.live').waitFor()
  // The stroke gives the lesson unsaved writing, which is what makes the hand-over ask before it
  // leaves.
  await page.mouse.move(300, 300)
  await page.mouse.down()
  await page.mouse.move(500, 300, { steps: 5 })
  await page.mouse.up()
  expect((await calls(page, 'setScreenOrientation')).at(-1)).toEqual(['setScreenOrientation', orientations.portrait])
  expect((await calls(page, 'keepScreenOn')).at(-1)).toEqual(['keepScreenOn', true])

  await handOver(page, '/春.vorn', '/夏.vorn', '/秋.vorn')
  await expect(dialog(page)).toContainText('还没有保存')
  await page.getByRole('button', { name: '关闭此对话框' }).click()
  await expect(page.getByText('收到了课件文件，离开这里时打开。')).toBeVisible()

  // Signing out loads the page anew, but the app and the files stay, and it hears how its screen is to be.
  await click(page, '菜单')
  await dialog(page).getByRole('button', { name: '退出' }).click()
  await click(page, '不保存')
  await expect(page.getByRole('row', { name: '春' })).toBeVisible()
  // The first call is taken here, not the last as above: the list began anew with this page, so
  // index 0 is what the page tells the app on loading.
  expect((await calls(page, 'setScreenOrientation'))[0]).toEqual(['setScreenOrientation', orientations.landscape])
  expect((await calls(page, 'keepScreenOn'))[0]).toEqual(['keepScreenOn', false])
  // 春 opens without a question because no records are there yet. Each later file finds some, and
  // has to be added for the earlier ones to stay.
  for (const name of ['夏', '秋']) {
    const question = dialog(page).filter({ hasText: `“${name}.vorn”：当前已有课程记录，您想覆盖还是添加新的课件文件？` })
    await expect(question.locator('.el-button--primary')).toHaveText('添加')
    await question.getByRole('button', { name: '添加' }).click()
  }
  for (const name of ['春', '夏', '秋']) await expect(page.getByRole('row', { name })).toBeVisible()

  await page.getByLabel('全选').click()
  await click(page, '保存')
  await expect(page.getByText('课件文件已保存到下载目录')).toBeVisible()
  // The shell keeps the file as base64 of gzipped text. Three matches mean that one file holds all
  // three lessons and that no 𠮷 was broken where the pieces met.
  const [saved] = await page.evaluate(() => Object.values(window.savedFiles))
  expect(
    gunzipSync(Buffer.from(saved!, 'base64'))
      .toString()
      .match(/𠮷野家/g),
  ).toHaveLength(3)
  expect(await calls(page, '!')).toEqual([])
})

test('a file that never arrives can be left, and the next one opens', async ({ page, signIn }) => {
  await page.addInitScript(androidApp, { files: { '/慢.vorn': null, '/春.vorn': textOf('春') } })
  await signIn('student', '/#/offlinefile')
  // The three paths end differently: 慢 has null and is never answered, 没有 is not in the list and
  // makes the bridge throw, and 春 arrives. The last two get their turn only if the first can be
  // given up.
  await handOver(page, '/慢.vorn', '/没有.vorn', '/春.vorn')
  await click(page, '不再等待')
  await expect(page.getByText('文件处理失败: 慢.vorn：没有等到答复！')).toBeVisible()
  await expect(page.getByText('文件处理失败: 没有.vorn')).toBeVisible()
  await expect(page.getByRole('row', { name: '春' })).toBeVisible()
})

test('in an app that can only share, files are shared, links are copied, and the back key leads out of the lesson', async ({
  page,
  signIn,
  post,
  people,
}) => {
  const lid = await createLesson(post, { itemvs: [lessonPage({ Title: '一', elements: [element({ Title: '小草' })] })] })
  await post('author', 'selectlesson/insertselectlesson', { body: { ids: lid, userid: people.student.ID } })
  // Without this method the page has to pass its file on in pieces through writeFileChunk.
  await page.addInitScript(androidApp, { lacks: ['saveFileFromBlob'] })
  await signIn('student', '/#/dict')
  await page.getByRole('heading', { name: '字典' }).waitFor()
  await page.getByRole('link', { name: '课程', exact: true }).click()
  await page.locator(`[href*="lid=${lid}"]`).click()
  await page.waitForURL(/showlessonread/)

  await click(page, '菜单')
  await click(page, '导出PDF')
  await expect(page.getByText('PDF文件已交给应用，请选择存放的地方。')).toBeVisible()
  // The third value of writeFileChunk is a boolean, and it has to be true on the last piece sent.
  expect((await calls(page, 'writeFileChunk')).at(-1)!.at(-1)).toBe(true)

  await click(page, '菜单')
  await click(page, '分享链接')
  for (const question of ['不是公开课程', '到裁剪板']) {
    await expect(dialog(page).filter({ hasText: question })).toBeVisible()
    await dialog(page).filter({ hasText: question }).getByRole('button', { name: '确定' }).click()
  }
  await expect(page.getByText('已经将课程链接复制到裁剪板！')).toBeVisible()
  // The shell's writeText rejects, so the link must have been copied in some other way. The
  // permission is granted only after that, and serves the reading alone.
  await page.context().grantPermissions(['clipboard-read'])
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain(`lid=${lid}`)

  await click(page, '返回')
  await expect(page).toHaveURL(/homekid/)
  // This tells stepping back from opening the list anew: had 返回 added a history entry, going back
  // would lead into the lesson again.
  await page.goBack()
  await expect(page).toHaveURL(/dict/)
  expect(await calls(page, '!')).toEqual([])
})

test('the desktop shell asks where to save, and only what it has saved counts as saved', async ({ page, signIn }) => {
  await page.addInitScript(() => {
    // One outcome for each save, in order: no path, an answer that never comes, and a path. They
    // stand inside the function because Playwright sends its source to the page, where variables
    // of the test do not exist.
    const outcomes = [undefined, new Promise<undefined>(() => {}), 'C:\\春.vorn']
    window.bridgeCalls = []
    window.electronAPI = {
      saveFileWithDialog(name) {
        window.bridgeCalls.push(['saveFileWithDialog', name])
        return Promise.resolve(outcomes.shift())
      },
    }
  })
  await signIn('author', '/#/offlinefile')
  const buffer = Buffer.from(textOf('春'))
  await choose(page, '打开', { name: '春.vorn', mimeType: 'application/gzip', buffer })
  await page.getByLabel('全选').click()
  await click(page, '保存')
  await expect.poll(() => calls(page, 'saveFileWithDialog')).toEqual([['saveFileWithDialog', '春.vorn']])
  // An answer without a path is neither a success nor a failure, so no message may appear.
  await expect(page.getByRole('alert')).toBeHidden()
  await click(page, '保存')
  await click(page, '不再等待')
  await expect(page.getByText('课件文件保存失败: 没有等到答复！')).toBeVisible()
  await click(page, '保存')
  await expect(page.getByText('课件文件已保存至: C:\\春.vorn')).toBeVisible()
})
