import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import { type Cartoon, cartoonSlots } from '../records/cartoon'
import { lessonTypes } from '../records/lesson'
import { expectAccessible } from './accessibility'
import { choose, click, tick, tile } from './actions'
import { createLesson } from './reader/lessons'
import { expect, test } from './start'

const drawing = 'server/seed/made/rabbit.webp'
const background = (page: Page) => page.locator('.step-background img').first()

test.describe('behind a lesson', () => {
  test.use({ withSamples: true })

  test('a teacher makes a scene and chooses it for her student, who plays in front of it', async ({ page, signIn, post }) => {
    await signIn('author', '/#/kidmgmt')
    await tile(page, '小明').click()
    await click(page, '选择场景')
    await expect(page.getByText('学生姓名：小明')).toBeVisible()
    await click(page, '定制场景')
    await click(page, '新建')
    await click(page, '确定')
    await expect(page.getByText('请填写标题！').first()).toBeVisible()
    await page.getByRole('textbox', { name: '标题' }).fill('小兔的家')
    await click(page, '确定')
    await tile(page, '小兔的家').click()
    await click(page, '编辑')
    await page.getByRole('tab', { name: '图片' }).click()
    await tile(page, '预习').click()
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: /^上传/ }).click()
    await (await chooser).setFiles(drawing)
    await expect(tile(page, '预习').locator('img')).toBeVisible()
    await expectAccessible(page)
    await page.getByRole('dialog', { name: '编辑场景' }).locator('.el-dialog__headerbtn').click()
    await click(page, '选择')
    await expect(tile(page, '小兔的家')).toContainText('已选')
    await expectAccessible(page)
    await click(page, '返回')
    await expect(page).toHaveURL(/kidmgmt$/)

    const [scene] = await post('author', 'cartoon/getcartoons', { body: { title: '小兔的家' } })
    const [lesson] = await post('administrator', 'lesson/getlessons', { body: { title: '小动物' } })
    await signIn('student', `/#/showlessonreme?lid=${lesson.ID}`)
    await expect(background(page)).toHaveAttribute('src', new RegExp(scene.Picfilename1))
  })

  test('a lesson file plays in front of a scene for offline use', async ({ page, signIn, post }) => {
    const [lesson] = await post('administrator', 'lesson/getlessons', { body: { title: '小动物' } })
    const json = await post('administrator', 'lesson/downloadlesson', { body: [lesson.ID], query: { link: 1 } })
    await signIn('author', '/#/offlinefile')
    await choose(page, '打开', { name: '动物.vorn', mimeType: 'application/gzip', buffer: gzipSync(json) })
    await page.getByRole('link', { name: '播放' }).click()
    await expect(background(page)).toHaveJSProperty('naturalWidth', 1920)
  })
})

test('scenes and steps are set for all ticked lessons, and afterwards for one again', async ({ page, signIn, post }) => {
  const ids = [
    await createLesson(post, { Title: '甲课', Type: lessonTypes.steps }),
    await createLesson(post, { Title: '乙课', Type: lessonTypes.steps }),
  ]
  const forEach = (endpoint: string) =>
    Promise.all(ids.map((lessonid) => post('author', endpoint, { body: { userid: 0, lessonid } })))
  const chosen = async () => (await forEach('selectcartoon/getselectcartoons')).map((choices) => choices.length)
  async function openBatch(command: string) {
    for (const id of ids) await tick(page, id)
    await click(page, '批量')
    await page.getByText(command).click()
  }
  await signIn('administrator', '/#/lessonmgmt')
  await openBatch('批量修改场景')
  await click(page, '公开场景')
  await tile(page, '荷塘').click()
  await tile(page, '竹林').click()
  await click(page, '预览')
  await expect(page.getByText('只能选择一个场景！')).toBeVisible()
  await click(page, '选择')
  await expect(tile(page, '荷塘')).toBeDisabled()
  expect(await chosen()).toEqual([2, 2])
  await click(page, '已选场景')
  await tile(page, '荷塘').click()
  await click(page, '不选')
  await expect(tile(page, '荷塘')).toBeHidden()
  expect(await chosen()).toEqual([1, 1])
  await click(page, '返回')

  await openBatch('批量修改环节')
  await click(page, '创建')
  await page.getByText('不可跳步').click()
  await click(page, '确定')
  await expect(page).toHaveURL(/#\/lessonmgmt/)
  expect(await forEach('lessonstep/getlessonstep')).toMatchObject([{ Skipable: 0 }, { Skipable: 0 }])

  await page.getByRole('row', { name: '乙课' }).getByRole('button', { name: '编辑' }).click()
  await click(page, '场景')
  await tile(page, '竹林').click()
  await click(page, '不选')
  await expect.poll(chosen).toEqual([1, 0])

  // The toolbar leads from a batch to the user's own scenes, which are no part of it.
  await click(page, '返回')
  await openBatch('批量修改场景')
  await expect(page.getByText('同时用于所选的2门课程')).toBeVisible()
  await page.getByRole('link', { name: '场景', exact: true }).click()
  await expect(page.getByText('我上课时的场景')).toBeVisible()
})

test('three scenes saved as a file and uploaded again are the same scenes', async ({ page, signIn, post, request }) => {
  await signIn('administrator')
  await page.getByRole('link', { name: '场景管理' }).click()
  await click(page, '新建')
  await page.getByRole('textbox', { name: '标题' }).last().fill('空白')
  await click(page, '确定')
  await expect(page.getByRole('cell', { name: '空白' })).toBeVisible()
  await expectAccessible(page)
  const originals: Cartoon[] = await post('administrator', 'cartoon/getcartoons')
  for (const { ID } of originals) await tick(page, ID)
  await click(page, '下载')
  await click(page, '下载链接图片')
  const saved = page.waitForEvent('download')
  await page.getByRole('dialog', { name: '请输入文件名' }).getByRole('button', { name: '确定' }).click()
  const file = await saved
  const name = file.suggestedFilename()
  expect(name).toBe(`场景文件（${originals.map(({ ID }) => ID).join()}）.vornc`)

  const bytes = async (url: string) => url && (await (await request.get(url)).body()).toString('base64')
  const contentOf = (scenes: Cartoon[]) =>
    Promise.all(
      scenes.map(async (scene) => [
        [scene.Title, scene.Content, scene.Feeid, scene.Offline, scene.Seq],
        await Promise.all(cartoonSlots.map((slot) => bytes(scene[`Picfilename${slot}`]))),
      ]),
    )
  const before = await contentOf(originals)
  await post('administrator', 'cartoon/deletecartoons', { body: originals.map(({ ID }) => ID) })
  await choose(page, '上传', { name, mimeType: 'application/gzip', buffer: readFileSync(await file.path()) })
  await expect(page.getByText('上传场景成功！新增了3个场景。')).toBeVisible()
  expect(await contentOf(await post('administrator', 'cartoon/getcartoons'))).toEqual(before)
})
