/*
 * Works the administration screens in a browser and compares them with what the server's endpoints
 * return. The helpers find things by their visible text: `command` opens the dialog of a row,
 * `field` finds a control in it, and `save` confirms it and waits until it is gone. In the
 * configuration editor a directory has to be opened before its rows can be reached or a new one
 * added. `signIn` decides who sits at the screen, while `post` prepares and reads records under a
 * role of its own.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { voiceFamilies } from '../records/speech'
import { sysNodes } from '../records/sys'
import { startOutsideService } from '../server/testing/outsideService'
import { expectAccessible } from './accessibility'
import { click, recordRequests, tick } from './actions'
import { expect, test } from './start'

const row = (page: Page, text: string) => page.getByRole('row').filter({ has: page.getByText(text, { exact: true }) })
const command = (page: Page, text: string, name: string) => row(page, text).getByRole('button', { name }).click()
/**
 * Hidden controls are left out, so a label that occurs again in a part of the dialog that is not
 * shown does not make the match ambiguous.
 */
const field = (page: Page, label: string) => page.getByRole('dialog').getByLabel(label, { exact: true }).filter({ visible: true })
const footer = (page: Page, name: string) => page.locator('footer').getByRole('button', { name, exact: true }).click()

/**
 * Without values it just presses 确定, which also serves to confirm deletions. It waits for the
 * dialog to close, so it does not suit an entry that is refused and leaves the dialog open.
 */
async function save(page: Page, values: Record<string, string> = {}) {
  for (const [label, value] of Object.entries(values)) await field(page, label).fill(value)
  await click(page, '确定')
  await expect(page.getByRole('dialog')).toHaveCount(0)
}

async function openDirectory(page: Page, parent: string, title: string) {
  const directory = page.getByRole('tree').getByText(title, { exact: true })
  const group = page.locator('.el-tree-node__content', { has: page.getByText(parent, { exact: true }) })
  // A click on the arrow would fold a group that is already open, so it is pressed only while the
  // directory is hidden.
  if (!(await directory.isVisible())) await group.locator('.el-tree-node__expand-icon').click()
  await directory.click({ position: { x: 4, y: 20 } })
  // Until the heading names the new directory, the rows on screen may still be those of the one
  // before.
  await expect(page.getByRole('heading', { name: `系统配置： ${title}` })).toBeVisible()
}

test.describe('in New York', () => {
  test.use({ timezoneId: 'America/New_York' })

  test('a log row and a grant that are saved unchanged keep their dates', async ({ page, post, signIn }) => {
    // New York's clocks went forward at 07:00 UTC on this day, so 07:30:15 UTC is 03:30:15 there
    // and 15:30:15 at UTC+8. A conversion with the wrong offset would move the date by an hour.
    const date = '2024-03-10T07:30:15.123Z'
    await post('administrator', 'log/insertlog', { body: { id: 500, ip: '10.1.1.1', cdate: date } })
    await post('administrator', 'sys/insertauthorize', { body: { userid: 5, tablename: 'lesson', cdate: date, fdate: date } })

    await signIn('administrator', '/#/logmgmt')
    // The table shows the browser's own time, whereas the form below shows UTC+8.
    await expect(row(page, '10.1.1.1')).toContainText('2024-03-10 03:30:15')
    await command(page, '10.1.1.1', '编辑')
    await expect(field(page, '日期')).toHaveValue('2024-03-10 15:30:15')
    // Opening the picker and leaving it without a choice must not count as a change.
    await field(page, '日期').focus()
    await expect(page.locator('.el-date-picker')).toBeVisible()
    await page.getByRole('heading', { name: '编辑日志' }).click()
    // The picker has a 确定 of its own, and shrinks to nothing a moment before it is removed.
    await expect(page.getByRole('button', { name: '确定' })).toHaveCount(1)
    await save(page)
    // The form shows whole seconds, but the .123 has to survive as well.
    expect(await post('administrator', 'log/getlogs', { body: { id: 500 } })).toMatchObject([{ Cdate: date }])

    await page.goto('/#/authorizemgmt')
    await command(page, 'lesson', '编辑')
    await expect(field(page, '开始日期')).toHaveValue('2024-03-10 15:30:15')
    await expectAccessible(page)
    await save(page)
    // An end date that was not set stays null and does not turn into a date.
    expect(await post('administrator', 'sys/getauthorizes')).toMatchObject([{ Cdate: date, Fdate: date, Tdate: null }])
  })
})

test('a grant opens a lesson to its holder until it is deleted', async ({ page, people, post, signIn }) => {
  const { id } = await post('administrator', 'lesson/insertlesson', { body: { title: '春天' } })
  // The lesson is the administrator's, so what the author gets here depends on the grant.
  const read = () => post('author', 'lesson/getlesson', { body: { id } })
  await signIn('administrator', '/#/authorizemgmt')
  await click(page, '新建')
  // Confirmed while still empty: the dialog refuses and stays open to be filled in below.
  await click(page, '确定')
  await expect(page.getByRole('alert').getByText('请填写用户ID！')).toBeVisible()
  await field(page, '授权类型').selectOption('查看')
  await field(page, '授权规则').selectOption('允许')
  await save(page, { 用户ID: String(people.author.ID), 数据表名: 'lesson', 数据ID: String(id) })
  expect(await read()).toMatchObject({ Title: '春天' })

  await command(page, '允许', '删除')
  await save(page)
  await expect(page.getByText('删除成功！')).toBeVisible()
  expect(await read()).toMatchObject({ code: 1 })
})

test('the lesson log is searched by where a lesson came from', async ({ page, post, signIn }) => {
  // The log entries are for lessons 70 (`offline` 0) and 71 (`offline` 1), so the number in a row
  // tells which one it is.
  for (const offline of [0, 1]) await post('student', 'log/insertlessonlog', { query: { lid: 70 + offline, offline } })
  await signIn('administrator', '/#/logmgmt0')
  await expect(page.locator('tbody tr')).toHaveCount(2)
  await page.getByRole('combobox', { name: '离线' }).selectOption('在线')
  await click(page, '搜索')
  // The list has one entry, so this also demands that 71 is gone.
  await expect(page.locator('tbody tr')).toHaveText([/70在线/])
  await expectAccessible(page)
})

test('a rights holder lists only his sales, and deletes nothing', async ({ page, people, signIn }) => {
  const requests = recordRequests(page, 'pay/getpays')
  await signIn('author', '/#/paymgmt0')
  // Appears once the list has been answered, so the request is recorded by the time it is checked.
  await expect(page.getByText('这里还没有记录')).toBeVisible()
  // Exactly one request may have been sent, and it has to carry the author's own ID. As a number,
  // that comes from the JSON body, since query values are strings.
  expect(requests).toMatchObject([{ ownerid: people.author.ID, valid: '0' }])
  await expect(page.getByRole('button', { name: '删除' })).toHaveCount(0)
})

test('a new value shows in the forms that use it, and a needed one stays', async ({ page, signIn }) => {
  await signIn('administrator', '/#/authorizemgmt')
  // A locator searches anew at each use, so this one serves both visits to the form.
  const types = page.getByRole('combobox', { name: '授权类型' })
  await expect(types).toContainText('删除')
  await page.goto('/#/sysmgmt')
  // Only the part after # changes, so the document is not reloaded. The old screen has to be gone
  // before 新建 is clicked, because it has a button of that name too.
  await expect(types).toBeHidden()
  await click(page, '新建')
  // No directory is chosen yet, so there is nowhere to put a new value.
  await expect(page.getByText('请选择目录！')).toBeVisible()
  await openDirectory(page, '共享与授权', '授权类型')
  // The second cell holds the record's ID, by which `tick` finds the checkbox.
  await tick(page, Number(await row(page, '查看').getByRole('cell').nth(1).textContent()))
  await click(page, '新建')
  // The suggested 15 places the new value right behind the ticked 查看, as the order of the options
  // at the end confirms.
  await expect(field(page, '顺序')).toHaveValue('15')
  await save(page, { 标题: '打印', 数值: '4' })
  await expectAccessible(page)

  await row(page, '查看').getByRole('checkbox').check()
  await footer(page, '批量删除')
  await save(page)
  // The confirmation closes although nothing is deleted, so only this message tells of the
  // refusal.
  await expect(page.getByText('删除失败！“查看”是系统运行需要的数据，不能删除！')).toBeVisible()
  // Again there is no reload, so options kept from the first visit would lack 打印.
  await page.goto('/#/authorizemgmt')
  await expect(types.getByRole('option')).toHaveText(['授权类型', '查看', '打印', '修改', '删除'])
})

test('a speech service is set up in the editor, and its key stays masked', async ({ page, people, post, signIn }) => {
  const service = await startOutsideService()
  // The service has to be closed even when an expectation fails, or it would go on running after
  // the test.
  try {
    await signIn('administrator', '/#/sysmgmt')
    await openDirectory(page, '服务密钥', '语音服务')
    // The names of the settings are also the titles of the rows to edit.
    const { url, apiKey, speechModel } = service.settings[sysNodes.speechKeys] as Record<string, string>
    for (const [title, value] of Object.entries({ url, apiKey, speechModel })) {
      await command(page, title, '编辑')
      await expect(field(page, '字符')).toHaveAttribute('type', 'password')
      await save(page, { 字符: value! })
    }
    // The key's row is renamed and renamed back without touching its value. It has to stay masked
    // under any title, and needs its old name again for the synthesis below.
    for (const [from, to] of [
      ['apiKey', '旧的'],
      ['旧的', 'apiKey'],
    ] as const) {
      await expect(row(page, from).getByRole('cell').nth(3)).toHaveText('********')
      await command(page, from, '编辑')
      await save(page, { 标题: to })
    }
    await openDirectory(page, '语音', '云端音色（基础）')
    await click(page, '新建')
    await save(page, { 标题: '小云', 字符: 'yun' })

    const voices = await post('author', 'sys/getvoices', { body: { ids: voiceFamilies.basic } })
    const { ID: id } = people.author
    await post('administrator', 'user/updateuser', { query: { id0: id }, body: { id, yyhc: 1 } })
    await post('author', 'au/updateaudioset', { body: { who: voiceFamilies.basic, per: voices[0].Vstring } })
    expect(await post('author', 'au/testaudio', { body: { txt: '你好' } })).toMatchObject({ code: 0 })
    // The service receives `yun`, the 字符 of the new voice, and not its title 小云.
    expect(service.requests).toMatchObject([{ fields: { model: 'speaker', voice: 'yun' } }])
  } finally {
    service.close()
  }
})

test('the editor names a moderator of the board and attaches a sound effect', async ({ page, people, post, signIn }) => {
  const { id } = await post('student', 'bbs/insertbbs', { body: { pid: 0, content: '怎么办？' } })
  await signIn('administrator', '/#/sysmgmt')
  await openDirectory(page, '共享与授权', '提问管理员')
  await click(page, '新建')
  await save(page, { 标题: '王老师', 数值: String(people.author.ID) })
  // The question is the student's, so the author deletes it as the moderator he has just become.
  expect(await post('author', 'bbs/deletebbs', { body: { id } })).toMatchObject({ code: 0 })

  await openDirectory(page, '音效', '答对音效')
  await page.getByRole('tab', { name: '图片' }).click()
  await click(page, '上传图片')
  // The wait starts before the click, or the event could pass unnoticed.
  const chooser = page.waitForEvent('filechooser')
  await click(page, '选择文件')
  await (await chooser).setFiles({ name: '真棒呀.mp3', mimeType: '', buffer: readFileSync('server/seed/made/turn.mp3') })
  await click(page, '上传')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  const offered = await post('author', 'pic/getpictures', { body: { sysid: sysNodes.rightSounds } })
  // The title comes from the file's name: 真棒呀.mp3 is offered as 真棒呀.
  expect(offered).toContainEqual(expect.objectContaining({ Title: '真棒呀' }))

  await click(page, '真棒呀')
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).click()
  // The question opens above the sound's own dialog, so its button is looked for in the message
  // box alone.
  await page.locator('.el-message-box').getByRole('button', { name: '确定' }).click()
  await expect(page.getByRole('button', { name: '真棒呀' })).toHaveCount(0)
})

test('directories are created, renumbered and deleted, except those that the system needs', async ({ page, signIn }) => {
  async function onDirectory(title: string, name: string) {
    const line = page.locator('.el-tree-node__content', { has: page.getByText(title, { exact: true }) })
    await line.hover()
    await line.getByRole('button', { name }).click()
  }
  await signIn('administrator', '/#/sysmgmt')
  await click(page, '新建目录')
  await save(page, { 名称: '学期', 机构ID: '007' })
  await onDirectory('学期', '编辑')
  // The new ID has to reach the tree, since the question below names 900.
  await save(page, { ID: '900' })
  await onDirectory('学期', '删除')
  await expect(page.getByText('确认要删除 "ID=900" 的数据吗？ 学期')).toBeVisible()
  await save(page)
  await expect(page.getByText('学期')).toHaveCount(0)

  // A click chooses a directory without unfolding it, but one that was just added to shows.
  await page.getByRole('tree').getByText('音效', { exact: true }).click()
  await expect(page.getByRole('heading', { name: '系统配置： 音效' })).toBeVisible()
  await expect(page.getByText('答对音效')).toBeHidden()
  await onDirectory('音效', '增加')
  await save(page, { 名称: '掌声' })
  await expect(page.getByText('掌声')).toBeVisible()

  await onDirectory('平台收藏', '编辑')
  await field(page, 'ID').fill('901')
  await click(page, '确定')
  await expect(page.getByText('更新失败！“平台收藏”是系统运行需要的目录，不能更改ID！')).toBeVisible()
  // The refused form stays open with what was typed, which is why `save` is not used here.
  await expect(field(page, 'ID')).toHaveValue('901')
})
