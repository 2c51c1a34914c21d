import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { feeKinds, lessonTypes } from '../records/lesson'
import type { Picture } from '../records/media'
import { expectAccessible } from './accessibility'
import { click, tick } from './actions'
import { expect, test as base } from './start'

const library = 3
const bird = new File([readFileSync('server/seed/drawings/bird.svg')], '黄鹂.svg')

/** `addPicture` puts a picture into the library, `pictures` lists what a folder holds. */
const test = base.extend<{ addPicture(): Promise<Picture>; pictures(tid?: number): Promise<Picture[]> }>({
  pictures: ({ post }, use) => use((tid = library) => post('administrator', 'pic/getpictures', { form: { tid } })),
  addPicture: ({ post, pictures }, use) =>
    use(async () => {
      await post('administrator', 'pic/uploadpictures', { form: { tid: library, file: bird } })
      return (await pictures()).find(({ Title }) => Title === '黄鹂')!
    }),
})

/** Opens the picture of a slot in the dialog of a new lesson. */
async function openSlot(page: Page, slot: string) {
  await page.getByRole('tab', { name: '图片', exact: true }).click()
  await page.getByRole('button', { name: slot }).click()
  return page.getByRole('dialog', { name: '编辑图片' })
}

async function choose(page: Page, name: string, buffer: Buffer) {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: /^上传/ }).click()
  await (await chooser).setFiles({ name, mimeType: '', buffer })
}

test('a lesson takes a photo, and no other file than a photo', async ({ page, signIn, people, post }) => {
  const { id } = await post('author', 'lesson/insertlesson', { body: { title: '春' } })
  await signIn('author', `/#/lessonmgmt?cid=${people.author.ID}`)
  await tick(page, id)
  await page.locator('footer').getByRole('button', { name: '编辑', exact: true }).click()
  const dialog = await openSlot(page, '图标')
  let uploads = 0
  page.on('request', (request) => (uploads += Number(request.url().includes('uploadpicture'))))

  await choose(page, '大.jpg', Buffer.alloc(11 * 2 ** 20))
  await expect(page.getByText('上传文件大小不能超过10M！')).toBeVisible()
  await expectAccessible(page)
  expect(uploads).toBe(0)
  await choose(page, '字.png', Buffer.from('春天来了'))
  await expect(page.getByText('上传文件格式错误！')).toBeVisible()
  await expect(dialog).toBeVisible()

  // Escape must not part the dialog from an upload that is still running.
  await page.route('**/pic/uploadpicture', async (route) => {
    await page.keyboard.press('Escape')
    await route.continue()
  })
  const photo = sharp({ create: { width: 80, height: 60, channels: 3, background: 'red' } }).jpeg()
  await choose(page, 'A.JPG', await photo.toBuffer())
  await expect(page.getByText('上传图片成功！')).toBeVisible()
  await expect(dialog).toBeHidden()
  const small = page.getByRole('button', { name: '图标' }).locator('img')
  await expect(small).toHaveAttribute('src', /^\/Pictures\/\w+_0\.webp/)
})

test('a lesson keeps a picture of the library that is deleted there', async ({
  page,
  signIn,
  people,
  post,
  addPicture,
  pictures,
}) => {
  const { ID } = await addPicture()
  const { id } = await post('author', 'lesson/insertlesson', { body: { title: '春' } })
  await signIn('author', `/#/lessonmgmt?cid=${people.author.ID}`)
  await tick(page, id)
  await page.locator('footer').getByRole('button', { name: '编辑', exact: true }).click()
  const dialog = await openSlot(page, '简介')
  await page.getByRole('button', { name: /^引用/ }).click()
  await page.getByPlaceholder('查询条件').fill('鹂')
  await page.getByPlaceholder('查询条件').press('Enter')
  await expect(page.getByRole('dialog', { name: '选择图片' }).getByText('共 1 条')).toBeVisible()
  await page.getByRole('button', { name: '黄鹂' }).click()
  await expect(page.getByText('图片引用成功！')).toBeVisible()
  await page.getByRole('button', { name: '简介' }).click()
  await expect(dialog.getByText(`引用ID：${ID}`)).toBeVisible()

  await signIn('administrator', '/#/picmgmt')
  await page.getByRole('button', { name: '黄鹂' }).click()
  await expect(dialog.getByText('引用数：1')).toBeVisible()
  await page.getByRole('dialog', { name: '编辑图片' }).getByRole('button', { name: '删除' }).click()
  await page.getByRole('dialog', { name: '警告' }).getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('删除成功！')).toBeVisible()
  await expect(page.getByRole('button', { name: '黄鹂' })).toHaveCount(0)
  expect((await pictures()).map((picture) => picture.ID)).not.toContain(ID)
  const lesson = await post('author', 'lesson/getlesson', { body: { id } })
  expect(lesson).toMatchObject({ Pictype1: 1, Piclinkid1: 0 })
  expect((await page.request.get(lesson.Picfilename1)).ok()).toBe(true)
})

test('a folder of 2,000 pictures is paged and searched', async ({ page, signIn, post, addPicture, pictures }) => {
  const { ID } = await addPicture()
  const { id: folder } = await post('administrator', 'pic/insertpictree', { body: { pid: library, title: '动物' } })
  await post('administrator', 'pic/copypicture', { query: { sourceid: ID, tid: folder }, body: Array(2000).fill(0) })
  const last = (await pictures(folder)).at(-1)!
  await post('administrator', 'pic/updatepicture', { query: { id0: last.ID }, body: { title: '喜鹊' } })

  await signIn('administrator', '/#/picmgmt')
  await page.locator('.el-tree').getByText('动物').click()
  await expect(page.getByText('共 2000 条')).toBeVisible()
  await page.getByRole('listitem', { name: '第 200 页' }).click()
  await expect(page.getByRole('button', { name: '喜鹊' })).toBeVisible()
  await page.getByPlaceholder('查询条件').fill('鹊')
  await click(page, '搜索')
  await expect(page.getByText('共 1 条')).toBeVisible()
})

test('what arrives late about one picture is not told of another', async ({ page, signIn, addPicture, post }) => {
  const { ID } = await addPicture()
  await post('administrator', 'pic/copypicture', { query: { sourceid: ID, tid: library }, body: [0] })
  await post('administrator', 'pic/linkpicture', { query: { sourceid: ID, tid: 4 }, body: [0] })
  let answerFirst = () => {}
  const turn = new Promise<void>((resolve) => (answerFirst = resolve))
  // A slow machine asks again meanwhile.
  await page.route(`**/pic/getlinks?id=${ID}`, async (route) => {
    await turn
    await route.continue()
  })
  await signIn('administrator', '/#/picmgmt')
  await page.getByRole('button', { name: '黄鹂' }).first().click()
  await expect(page.getByLabel('名称')).toBeFocused()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: '黄鹂' }).nth(1).press('Enter')
  await expect(page.getByText('引用数：0')).toBeVisible()
  const late = page.waitForResponse(`**/pic/getlinks?id=${ID}`)
  answerFirst()
  await (await late).finished()
  await expect(page.getByText('引用数：0')).toBeVisible()
})

test('a guest learns how to come to a lesson that is not public', async ({ page, post }) => {
  await post('administrator', 'lesson/insertlesson', {
    body: { title: '春天来了', type: lessonTypes.pages, feeid: feeKinds.free, classify: 10 },
  })
  await page.goto('/#/home')
  await page.getByRole('button', { name: '春天来了' }).click()
  await expect(page.getByText('您选择的是非公开课程，请先注册会员！')).toBeVisible()
  await page.getByRole('dialog').getByRole('button', { name: '登录' }).click()
  await expect(page).toHaveURL(/#\/login$/)
})
