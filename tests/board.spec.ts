/*
 * Drives the question board in a browser: asking, answering, pictures, searching, deleting, and
 * the board that a lesson opens in a dialog. The tests switch accounts on one page by signing in
 * again, so what the next account sees has to come from the server. Posts are found by their text,
 * which is why each test words its posts differently. Where typing isn't the subject, posts are
 * made by direct requests, and the ids returned tie answers and pictures to them.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { uses } from '../records/item0'
import { expectAccessible } from './accessibility'
import { click } from './actions'
import { element, createLesson, lessonPage } from './reader/lessons'
import { expect, test } from './start'

/**
 * The text matches anywhere inside a post, so it has to be distinctive: 好了 alone would fit a reply
 * both before and after its edit. Two matches would make a click fail.
 */
const post = (page: Page, text: string) => page.locator('.bbs-post', { hasText: text })
const command = (page: Page, text: string, name: string) => post(page, text).getByRole('button', { name, exact: true })
/**
 * Looks inside the named dialog, because the form for asking has a 确定 of its own on the page.
 */
const confirm = (page: Page, dialog: string) =>
  page.getByRole('dialog', { name: dialog }).getByRole('button', { name: '确定' }).click()

/**
 * Fills and confirms the dialog that serves both replies and edits; the two differ in title.
 * Waiting until it is hidden keeps the next step from meeting a dialog that is still closing.
 */
async function write(page: Page, dialog: string, text: string) {
  await page.getByPlaceholder('输入提问内容').fill(text)
  await confirm(page, dialog)
  await expect(page.getByRole('dialog', { name: dialog })).toBeHidden()
}

test('a parent asks, an administrator answers, and nobody else reads it', async ({ page, signIn }) => {
  await signIn('author', '/#/bbsList')
  await expect(page.getByText('没有任何内容')).toBeVisible()
  await expectAccessible(page)
  // A space and a line break count as no content.
  await page.getByPlaceholder('输入问题').fill(' \n')
  await click(page, '确定')
  await expect(page.getByText('提问内容不能为空')).toBeVisible()
  await page.getByPlaceholder('输入问题').fill('声音停了。\n\n怎么办？')
  await click(page, '确定')
  await expect(page.getByText('保存成功！')).toBeVisible()
  await expect(page.getByPlaceholder('输入问题')).toHaveValue('')
  // Each line of the text becomes a paragraph, the blank one included: two line breaks in a row
  // give three, the middle one empty.
  await expect(post(page, '声音停了').locator('p')).toHaveText(['声音停了。', '', '怎么办？'])
  await expect(post(page, '声音停了')).toContainText(/王老师 提交于 \d{4}-\d\d-\d\d \d\d:\d\d:\d\d/)

  await command(page, '声音停了', '上传图片').click()
  // The wait starts before the click and is awaited after it; started later, it could miss the
  // event.
  const chooser = page.waitForEvent('filechooser')
  await click(page, '选择文件')
  // With no MIME type given, the file has its name to go by. The picture is then listed without
  // the extension, as 平板.
  await (await chooser).setFiles({ name: '平板.svg', mimeType: '', buffer: readFileSync('server/seed/drawings/bird.svg') })
  await click(page, '上传')
  await expect(post(page, '声音停了').getByRole('button', { name: '平板' })).toBeVisible()

  await signIn('administrator', '/#/bbsmgmt')
  await command(page, '声音停了', '回复').click()
  await write(page, '新建提问', '请看看音量。')
  await expect(post(page, '请看看音量')).toContainText('回复于')

  await signIn('author', '/#/bbsList')
  // The author may reply to the administrator's answer but gets no button to edit it.
  await expect(command(page, '请看看音量', '编辑')).toHaveCount(0)
  await command(page, '请看看音量', '回复').click()
  await write(page, '新建提问', '好了！')
  await command(page, '好了！', '编辑').click()
  await write(page, '编辑提问', '好了，谢谢！')
  await expect(post(page, '好了，谢谢！')).toBeVisible()

  // The address that showed the administrator the question shows a student an empty board.
  await signIn('student', '/#/bbsmgmt')
  await expect(page.getByText('没有任何内容')).toBeVisible()
})

// The fixture is renamed because `post` is already the locator helper above.
test('only whoever may change a post changes its pictures', async ({ page, signIn, post: ask }) => {
  const { id: pid } = await ask('author', 'bbs/insertbbs', { body: { content: '图片在哪里？' } })
  const { id: bbsid } = await ask('administrator', 'bbs/insertbbs', { body: { pid, content: '在这里。' } })
  const file = new File([readFileSync('server/seed/drawings/bird.svg')], '黄鹂.svg')
  // The picture belongs to the administrator's answer, not to the author's question. The same
  // click therefore opens a plain view for the author and an editor for the administrator.
  await ask('administrator', 'pic/uploadpictures', { form: { tid: 1, bbsid, file } })
  await signIn('author', '/#/bbsList')
  await click(page, '黄鹂')
  await expect(page.getByRole('dialog', { name: '黄鹂' }).locator('img')).toBeVisible()
  await signIn('administrator', '/#/bbsmgmt')
  await click(page, '黄鹂')
  const editor = page.getByRole('dialog', { name: '编辑图片' })
  await editor.getByRole('button', { name: '删除' }).click()
  await confirm(page, '警告')
  await expect(page.getByRole('button', { name: '黄鹂' })).toHaveCount(0)
})

test('administrators search everything, and a post goes with its replies', async ({ page, signIn, post: ask }) => {
  const { id: pid } = await ask('student', 'bbs/insertbbs', { body: { content: '怎么写“春”？' } })
  await ask('administrator', 'bbs/insertbbs', { body: { pid, content: '先写横。' } })
  await ask('author', 'bbs/insertbbs', { body: { content: '怎么写“夏”？' } })
  await signIn('administrator', '/#/bbsmgmt')
  // Two questions and one reply. Waiting for all three makes sure that the search starts from a
  // full list.
  await expect(page.locator('.bbs-post')).toHaveCount(3)
  await page.getByPlaceholder('内容').fill('横')
  await page.getByPlaceholder('内容').press('Enter')
  await expect(page.locator('.bbs-post p')).toHaveText(['先写横。'])
  // The one post with 横 is a reply, so with this filter on the same search comes up empty.
  await page.getByText('筛选回复').click()
  await click(page, '搜索')
  await expect(page.getByText('没有任何内容')).toBeVisible()

  await page.getByPlaceholder('内容').fill('春')
  await click(page, '搜索')
  await command(page, '春', '删除').click()
  // The ID differs from run to run, so a pattern stands for it.
  await expect(page.getByText(/^确认要删除 "ID=\d+" 的数据吗？\s怎么写“春”？$/)).toBeVisible()
  await confirm(page, '警告')
  await expect(page.getByText('删除成功！')).toBeVisible()
  await page.getByPlaceholder('内容').fill('')
  await click(page, '搜索')
  await expect(page.locator('.bbs-post p')).toHaveText(['怎么写“夏”？'])
})

test('what the server refuses stays in the box', async ({ page, signIn }) => {
  await signIn('author', '/#/bbsList')
  // The browser's request is answered here and never reaches the server; a `code` of 1 makes it a
  // refusal, and `msg` is what the user reads.
  await page.route('**/bbs/insertbbs', (route) => route.fulfill({ json: { code: 1, msg: '请稍后再试！' } }))
  await page.getByPlaceholder('输入问题').fill('怎么退出？')
  await click(page, '确定')
  await expect(page.getByText('请稍后再试！')).toBeVisible()
  // A saved question empties the box, a refused one must not. The message is awaited first, so the
  // answer has arrived by now.
  await expect(page.getByPlaceholder('输入问题')).toHaveValue('怎么退出？')
})

test('a lesson asks its question on the board; guests learn how they can', async ({ page, post: ask, signIn }) => {
  await ask('author', 'bbs/insertbbs', { body: { content: '怎么登录？' } })
  // Clicking the title opens the board, with `Content` already typed in as the question.
  const asking = element({ Title: '问一问', Content: '春天有什么花？', Link: '【AI】', Static: uses.static })
  const lid = await createLesson(ask, { itemvs: [lessonPage({ Title: '一', elements: [asking] })] })
  await signIn('author', `/#/showlessonread?lid=${lid}&from=userlesson`)
  await page.getByText('问一问').click()
  const board = page.getByRole('dialog', { name: '智能问答' })
  await expect(board.getByPlaceholder('输入问题')).toHaveValue('春天有什么花？')
  await board.getByRole('button', { name: '确定' }).click()
  await expect(board.locator('.bbs-post p')).toHaveText(['春天有什么花？'])
  await board.getByPlaceholder('输入问题').fill('夏天呢？')
  await board.getByRole('button', { name: '确定' }).click()
  // One post made by request and two asked in this dialog.
  await expect(board.getByText('共 3 条')).toBeVisible()

  // Clearing the storage before loading the page anew turns the user into a guest.
  await page.evaluate(() => localStorage.clear())
  await page.goto('/')
  await page.getByRole('heading', { name: '今天读哪一课？' }).waitFor()
  await click(page, '菜单')
  await click(page, '投诉举报')
  await expect(page.getByText('请先注册，以便我们能够联系到您，解决您提出的问题！')).toBeVisible()
})
