import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { pageTypes } from '../records/item'
import { answerKinds, displays, type Item0, uses } from '../records/item0'
import { lessonTypes } from '../records/lesson'
import { expectAccessible } from './accessibility'
import { click, tick, recordRequests } from './actions'
import { expect, test as base } from './start'

interface TestItem {
  lid: number
  pid: number
  ids: number[]
}

/** `createItem` creates a question or page of the author's with some elements, and opens their list. */
const test = base.extend<{
  createItem(type: number, page: number, elements: Partial<Item0>[]): Promise<TestItem>
  elementsOf(created: TestItem): Promise<Item0[]>
}>({
  createItem: ({ post, signIn }, use) =>
    use(async (type, pageType, elements) => {
      const { id: lid } = await post('author', 'lesson/insertlesson', { body: { title: '动物', type } })
      const { id: pid } = await post('author', 'lesson/insertitem', { body: { title: '猫和狗', lid, pid: 0, type: pageType } })
      const ids: number[] = []
      for (const [i, element] of elements.entries()) {
        const fields = Object.entries({ Seq: 10 * (i + 1), ...element }).map(([field, value]) => [field.toLowerCase(), value])
        ids.push((await post('author', 'lesson/insertitem', { body: { lid, pid, ...Object.fromEntries(fields) } })).id)
      }
      await signIn('author', `/#/itemmgmt0?lid=${lid}&pid=${pid}&lessontype=${type}&type=${pageType}&ltitle=动物&ptitle=猫和狗`)
      return { lid, pid, ids }
    }),
  elementsOf: ({ post }, use) => use(({ lid, pid }) => post('author', 'lesson/getitems', { body: { lid, pid } })),
})

const row = (page: Page, title: string) =>
  page.getByRole('row').filter({ has: page.getByRole('cell', { name: title, exact: true }) })
const editRow = (page: Page, title: string) => row(page, title).getByRole('button', { name: '编辑', exact: true }).click()
const field = (page: Page, label: string) => page.getByRole('dialog').getByRole('textbox', { name: label, exact: true })
const number = (page: Page, label: string) => page.getByRole('dialog').getByRole('spinbutton', { name: label, exact: true })
const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true }).click()

test('a first answer is a right answer', async ({ page, createItem, elementsOf }) => {
  const created = await createItem(lessonTypes.steps, 3, [])
  await click(page, '新建')
  await click(page, '确定')
  await expect(page.getByText('请填写内容！')).toBeVisible()
  await expectAccessible(page)
  await field(page, '答案').fill('猫')
  await click(page, '确定')
  await expect(page.getByText('新建成功！')).toBeVisible()
  await expect(row(page, '猫')).toContainText('正确')
  await page.reload()
  await expect(row(page, '猫')).toContainText('正确')
  expect(await elementsOf(created)).toEqual([expect.objectContaining({ Static: uses.dynamic, Correct: answerKinds.right })])
})

test('what stood on a page can answer a question, and is copied within its lesson first', async ({
  page,
  createItem,
  elementsOf,
}) => {
  const created = await createItem(lessonTypes.steps, pageTypes.free, [{ Title: '猫', Static: uses.static }])
  await editRow(page, '猫')
  await click(page, '确定')
  await expect(page.getByText('更新成功！')).toBeVisible()
  expect(await elementsOf(created)).toMatchObject([{ Static: uses.dynamic, Correct: answerKinds.right }])
  await tick(page, created.ids[0]!)
  await click(page, '复制')
  await expect(page.getByRole('radio', { name: '动物' })).toBeChecked()
})

test('links survive a save while a search hides one of them', async ({ page, createItem, elementsOf }) => {
  const created = await createItem(lessonTypes.combined, pageTypes.reading, [
    { Title: '猫', Static: uses.dynamic },
    { Title: '猫尾巴' },
    { Title: '小鱼' },
  ])
  const masters = async () => (await elementsOf(created)).map(({ Mid }) => Mid)
  const [cat] = created.ids.map(String)
  await editRow(page, '猫')
  await page.getByText('选择从题目').click()
  for (const title of ['猫尾巴', '小鱼']) {
    // The keyboards of phones add a blank.
    await page.getByRole('combobox', { name: '从题目' }).fill(`${title} `)
    await expect(page.getByRole('listbox').getByRole('option')).toHaveCount(1)
    await page.getByRole('option', { name: title }).click()
  }
  await field(page, '题目').click()
  await click(page, '确定')
  await expect(page.getByRole('dialog')).toBeHidden()
  expect(await masters()).toEqual(['', cat, cat])

  await page.getByPlaceholder('标题').fill('猫')
  await click(page, '搜索')
  await expect(row(page, '小鱼')).toBeHidden()
  await editRow(page, '猫')
  await field(page, '题目').fill('小猫')
  await click(page, '确定')
  await expect(page.getByRole('dialog')).toBeHidden()
  expect(await masters()).toEqual(['', cat, cat])
})

test('the preview draws a text inside its box', async ({ page, createItem }) => {
  await createItem(lessonTypes.combined, pageTypes.reading, [{ Title: '猫' }])
  await editRow(page, '猫')
  const leftOf = async (part: string) => (await page.locator(`.element-preview ${part}`).boundingBox())!.x
  await expect.poll(async () => (await leftOf('.element-text')) - (await leftOf('.own'))).toBeCloseTo(0, 0)
})

test('a new line has room for its words, and keeps its place when they change', async ({ page, createItem, elementsOf }) => {
  const created = await createItem(lessonTypes.combined, pageTypes.free, [{ Title: '秋天' }])
  await click(page, '新建')
  await field(page, '题目').fill('树叶黄了，落下来。')
  await click(page, '确定')
  await expect(page.getByText('新建成功！')).toBeVisible()
  await editRow(page, '秋天')
  await field(page, '题目').fill('秋天来了，天气凉了。')
  await click(page, '确定')
  await expect(page.getByText('更新成功！')).toBeVisible()
  const boxes = (await elementsOf(created)).map(({ Title, Left0, Top0, Width0 }) => [Title, Left0, Top0, Width0])
  expect(boxes.toSorted()).toEqual([
    ['树叶黄了，落下来。', 26.25, 27, 47.5],
    ['秋天来了，天气凉了。', 40, 20, 20],
  ])
})

test('a new element is saved as the sliders show it, also after its author or a template has placed it', async ({
  page,
  createItem,
  elementsOf,
  post,
  people,
}) => {
  const place = { left0: 3, top0: 4, width0: 30, height0: 9, left1: 50, top1: 60, width1: 40, height1: 12 }
  const template = { cid: people.author.ID, title: '标题', type: 2, fsize0: 6, fsize1: 10, ...place }
  await post('author', 'template/updatetemplate', { body: template })
  const created = await createItem(lessonTypes.combined, pageTypes.reading, [])
  const sides = async (face: string) => {
    const values = ['左', '上', '宽', '高'].map((side) => number(page, face + side).inputValue())
    return (await Promise.all(values)).map(Number)
  }
  const seen: number[][] = []
  for (const change of ['none', 'slider', 'template']) {
    await click(page, '新建')
    await page.getByRole('dialog').getByText('动态', { exact: true }).click()
    if (change === 'template') {
      await page.getByRole('combobox', { name: '选择模板' }).click()
      await page.getByRole('option', { name: '标题' }).click()
    }
    await field(page, '题目').fill('春天来了，小草从地下探出头来。')
    await tab(page, '位置')
    if (change === 'slider') {
      await number(page, '显示左').fill('15')
      await number(page, '显示左').press('Enter')
      await field(page, '题目').fill('春天')
    }
    seen.push([...(await sides('显示')), ...(await sides('效果'))])
    await click(page, '确定')
    await expect(page.getByRole('dialog')).toBeHidden()
  }
  const [first, second] = [
    [11.25, 20, 77.5, 7],
    [15, 27, 77.5, 7],
  ]
  expect(seen).toEqual([[...first!, ...first!], [...second!, ...second!], Object.values(place)])
  const stored = (await elementsOf(created)).toSorted((a, b) => a.ID - b.ID)
  const boxes = stored.map((e) => [e.Left0, e.Top0, e.Width0, e.Height0, e.Left1, e.Top1, e.Width1, e.Height1])
  expect(boxes).toEqual(seen)
})

test('elements are brought in line together, and stay so', async ({ page, createItem, elementsOf }) => {
  const box = { Static: uses.dynamic, Top0: 10, Height0: 8 }
  const created = await createItem(lessonTypes.combined, pageTypes.free, [
    { ...box, Title: '甲', Left0: 10, Width0: 20 },
    { ...box, Title: '乙', Left0: 60, Width0: 5 },
    { ...box, Title: '丙', Left0: 70, Width0: 12 },
  ])
  const lefts = async () => (await elementsOf(created)).map(({ Left0 }) => Left0)
  await editRow(page, '丙')
  await tab(page, '位置调整')
  await page.getByText('多选').click()
  await click(page, '右齐')
  await expect(page.getByText('至少选中两条记录！')).toBeVisible()
  await page.getByText('全选').last().click()
  await click(page, '右齐')
  await click(page, '暂存')
  await expect(page.getByText('更新成功！')).toBeVisible()
  expect(await lefts()).toEqual([10, 25, 18])

  await number(page, '横间距').fill('12')
  await number(page, '横间距').press('Tab')
  await click(page, '确定')
  await expect(page.getByRole('dialog')).toBeHidden()
  expect(await lefts()).toEqual([10, 22, 34])

  await page.reload()
  await editRow(page, '乙')
  await tab(page, '位置调整')
  await expect(number(page, '显示左')).toHaveValue('22')
})

test('ticked elements are edited one after another, each as it is by then', async ({ page, createItem, elementsOf, post }) => {
  const created = await createItem(lessonTypes.combined, pageTypes.free, [{ Title: '甲' }, { Title: '乙' }, { Title: '丙' }])
  for (const id of created.ids) await tick(page, id)
  await page.locator('footer').getByRole('button', { name: '编辑', exact: true }).click()
  await field(page, '题目').fill('甲甲')
  await post('author', 'lesson/updateitem', { body: { staytime: 9 }, query: { id0: created.ids[1]! } })
  const saved = recordRequests(page, 'lesson/updateitem')
  await click(page, '暂存')
  await expect(field(page, '题目')).toHaveValue('乙')
  await field(page, '题目').fill('乙乙')
  await click(page, '确定')
  await expect(field(page, '题目')).toHaveValue('丙')

  await post('author', 'lesson/deleteitems', { body: [created.ids[2]] })
  await tab(page, '题目')
  await field(page, '题目').fill('丙丙')
  await click(page, '确定')
  await expect(page.getByText('更新失败！')).toBeVisible()
  await expect(field(page, '题目')).toHaveValue('丙丙')
  await click(page, '取消')
  await expect(page.getByRole('dialog')).toBeHidden()
  expect(saved).toHaveLength(3)
  expect((await elementsOf(created)).map(({ Title, Staytime }) => [Title, Staytime])).toEqual([
    ['甲甲', 1],
    ['乙乙', 9],
  ])
})

test('a first picture shapes the box of its element, and no other that is edited by then', async ({
  page,
  createItem,
  elementsOf,
}) => {
  const created = await createItem(
    lessonTypes.combined,
    pageTypes.free,
    ['甲', '乙', '丙'].map((Title) => ({ Title, Txtpic: displays.picture })),
  )
  async function upload(title: string) {
    await editRow(page, title)
    await tab(page, '图片')
    await page.getByRole('button', { name: '图片', exact: true }).click()
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: /^上传/ }).click()
    await (await chooser).setFiles('server/seed/drawings/bird.svg')
    await expect(page.getByRole('dialog', { name: '编辑图片' })).toBeHidden()
  }
  await upload('甲')
  await tab(page, '位置')
  await expect(number(page, '显示高')).toHaveValue('20')
  await click(page, '确定')

  let arrive = () => {}
  const arrival = new Promise<void>((resolve) => (arrive = resolve))
  await page.route('**/Pictures/**', async (route) => {
    await arrival
    await route.continue()
  })
  await upload('乙')
  await click(page, '确定')
  await editRow(page, '丙')
  const arrived = page.waitForResponse(/Pictures/)
  arrive()
  await (await arrived).finished()
  await tab(page, '题目')
  await field(page, '题目').fill('丙丙')
  await click(page, '确定')
  await expect(row(page, '丙丙')).toBeVisible()
  expect((await elementsOf(created)).map(({ Height0 }) => Height0)).toEqual([20, 7, 7])
})

test('a video gets subtitles and cues, and what was typed meanwhile stays', async ({ page, createItem, elementsOf, post }) => {
  const created = await createItem(lessonTypes.combined, pageTypes.free, [
    { Title: '小鸡叫', Txtpic: displays.picture },
    { Title: '叽叽叽叽叽' },
  ])
  const [film] = await elementsOf(created)
  const file = new File([readFileSync('tests/core/red.webm')], 'red.webm')
  await post('author', 'pic/uploadpicture', { form: { ids: film!.Picid, file } })
  await editRow(page, '小鸡叫')
  await field(page, '题目').fill('小鸡')
  await tab(page, '图片')
  const upload = async (name: string) => {
    const chooser = page.waitForEvent('filechooser')
    await click(page, '上传字幕')
    await (
      await chooser
    ).setFiles({ name, mimeType: 'text/plain', buffer: Buffer.from('1\n00:00:01,000 --> 00:00:02,000\n叽\n') })
  }
  await upload('小鸡.sr')
  await expect(page.getByText('上传文件格式错误！')).toBeVisible()
  await upload('小鸡.srt')
  await expect(page.getByText('上传成功！')).toBeVisible()
  await expect(page.getByRole('button', { name: '删除字幕' })).toBeVisible()

  await tab(page, '音频')
  await page.locator('.audio-tab').getByRole('button', { name: '新建' }).click()
  await expect(field(page, '标题')).toBeFocused()
  const cue = page.getByRole('dialog', { name: '音频' })
  await cue.getByLabel('ID').selectOption(String(created.ids[1]))
  await field(page, '开始时间').fill('10')
  await field(page, '结束时间').fill('9')
  await cue.getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('结束时间必须大于开始时间！')).toBeVisible()
  await field(page, '结束时间').fill('12')
  await cue.getByRole('button', { name: '确定' }).click()
  await expect(cue).toBeHidden()

  await page.locator('.audio-tab').getByRole('button', { name: '新建' }).click()
  await field(page, '标题').fill('咕咕')
  await field(page, '结束时间').fill('2')
  await cue.getByRole('button', { name: '确定' }).click()
  await expect(cue).toBeHidden()
  await click(page, '开始')
  await expect(page.locator('.audio-tab tbody tr').first()).toContainText('咕咕')
  await editRow(page, '咕咕')
  await field(page, '结束时间').fill('3')
  await cue.getByRole('button', { name: '确定' }).click()
  await expect(cue).toBeHidden()
  await row(page, '咕咕').getByRole('button', { name: '上', exact: true }).click()
  await click(page, '确定')
  await expect(page.getByRole('dialog')).toBeHidden()
  const [saved] = await elementsOf(created)
  expect(saved!.Title).toBe('小鸡')
  expect(saved!.Vtfilename).toMatch(/\.vtt$/)
  expect(JSON.parse(saved!.Audioids)).toEqual([
    { ID: '', Title: '咕咕', T1: '0', T2: '3' },
    { ID: created.ids[1], Title: '叽叽叽叽', T1: '10', T2: '12' },
  ])
})

test('a copy is edited next, and the page is numbered from top to bottom', async ({ page, createItem, elementsOf }) => {
  const created = await createItem(lessonTypes.combined, pageTypes.free, [
    { Title: '下', Top0: 60 },
    { Title: '中', Top0: 40 },
  ])
  await editRow(page, '下')
  await tab(page, '位置调整')
  await click(page, '复制当前记录')
  await expect(page.getByText('拷贝成功！')).toBeVisible()
  expect((await elementsOf(created)).map(({ Title }) => Title)).toEqual(['下', '下', '中'])
  await tab(page, '题目')
  await field(page, '题目').fill('上')
  await tab(page, '位置')
  await number(page, '显示上').fill('5')
  await tab(page, '顺序调整')
  for (const first of ['纵向', '正序']) await expect(page.getByRole('radio', { name: first })).toBeChecked()
  await click(page, '确定')
  await expect(page.getByRole('dialog')).toBeHidden()
  expect((await elementsOf(created)).map(({ Title, Seq, Top0 }) => [Title, Seq, Top0])).toEqual([
    ['上', 10, 5],
    ['中', 20, 40],
    ['下', 30, 60],
  ])
})

test('styles go to all answers of their kind, and into a template', async ({ page, createItem, elementsOf, post, people }) => {
  const created = await createItem(lessonTypes.combined, pageTypes.free, [
    { Title: '猫', Correct: answerKinds.readAloud },
    { Title: '狗', Correct: answerKinds.readAloud },
    { Title: '鱼', Correct: answerKinds.right },
  ])
  await editRow(page, '猫')
  await tab(page, '文字')
  await number(page, '字号').fill('9')
  await number(page, '字号').press('Enter')
  await click(page, '保存为模板')
  await field(page, '模板标题').fill('大字')
  await page.getByRole('button', { name: '确定' }).last().click()
  await expect(page.getByRole('dialog', { name: '保存模板' })).toBeHidden()
  await click(page, '批量更新')
  await page.getByRole('button', { name: '确定' }).last().click()
  await page.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '确定' }).click()
  await expect(page.getByRole('dialog', { name: '选择要更新的数据' })).toBeHidden()
  await expect(number(page, '字号')).toHaveValue('9')
  expect((await elementsOf(created)).map(({ Fsize0 }) => Fsize0)).toEqual([9, 9, 5])
  const [template] = await post('author', 'template/gettemplates', { body: { cid: people.author.ID, type: 2 } })
  expect(template).toMatchObject({ Title: '大字', Fsize0: 9, Left0: 40 })
})

test('the position tabs move and copy the elements that are chosen, and no other', async ({ page, createItem, elementsOf }) => {
  const created = await createItem(lessonTypes.combined, pageTypes.free, [{ Title: '边', Left0: -30 }, { Title: '中' }])
  await editRow(page, '边')
  await tab(page, '位置')
  await page.getByRole('dialog').getByRole('button', { name: '复制', exact: true }).click()
  await page.getByRole('dialog').filter({ hasText: '将要复制 2 个项目，请确认。' }).getByRole('button', { name: '取消' }).click()
  await tab(page, '位置调整')
  await page.getByRole('tabpanel').getByText(/中$/).click()
  await page.getByRole('tabpanel').getByText('多选').click()
  await click(page, '右移')
  await click(page, '确定')
  await expect(page.getByRole('dialog')).toBeHidden()
  expect((await elementsOf(created)).map(({ Left0 }) => Left0)).toEqual([-30, 41])
})

test('another element is chosen after the changes to this one were saved or dropped', async ({
  page,
  createItem,
  elementsOf,
}) => {
  const created = await createItem(lessonTypes.combined, pageTypes.free, [{ Title: '猫' }, { Title: '狗' }])
  await editRow(page, '猫')
  await tab(page, '位置调整')
  const left = number(page, '显示左')
  const goTo = (name: RegExp) => page.getByRole('tabpanel').locator('.el-radio').filter({ hasText: name }).click()
  for (const [name, answer, moved] of [
    [/狗$/, '保存', '10'],
    [/猫$/, '不保存', '20'],
  ] as const) {
    await left.fill(moved)
    await left.press('Enter')
    await goTo(name)
    await click(page, answer)
    await expect(left).not.toHaveValue(moved)
  }
  await expect(left).toHaveValue('10')
  expect((await elementsOf(created)).map(({ Left0 }) => Left0)).toEqual([10, 40])
})

test('a list that was left open undoes nothing that was changed elsewhere', async ({ page, createItem, elementsOf, post }) => {
  const created = await createItem(lessonTypes.combined, pageTypes.choice, [
    { Title: '猫', Static: uses.dynamic, Correct: answerKinds.right },
  ])
  const id0 = created.ids[0]!
  await expect(row(page, '猫')).toBeVisible()
  await post('author', 'lesson/updateitem', { query: { id0 }, body: { correct: answerKinds.wrong, fsize0: 9 } })
  await editRow(page, '猫')
  await field(page, '答案').fill('狗')
  await page.getByText('更多设置').click()
  // Typed key by key, 5.5 must not become 55.
  await field(page, '顺序').fill('')
  await field(page, '顺序').pressSequentially('5.5')
  await expect(page.locator('[data-field=Seq]')).toHaveAttribute('data-error', /只能填整数/)
  await click(page, '确定')
  await expect(row(page, '狗')).toContainText('错误')
  const expected = { Title: '狗', Correct: answerKinds.wrong, Fsize0: 9 }
  expect(await elementsOf(created)).toEqual([expect.objectContaining(expected)])
})
