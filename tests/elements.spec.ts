import type { Page } from '@playwright/test'
import { pageTypes } from '../records/item'
import { type Item0, uses } from '../records/item0'
import { lessonTypes } from '../records/lesson'
import { click, tick, watch } from './hands'
import { expect, test as base } from './start'

interface Made {
  lid: number
  pid: number
  ids: number[]
}

/** `make` is a question or page of the author's with some elements, and opens their list. */
const test = base.extend<{
  make(type: number, page: number, elements: Partial<Item0>[]): Promise<Made>
  elementsOf(made: Made): Promise<Item0[]>
}>({
  make: ({ post, signIn }, use) =>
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

test('a first answer is a right answer', async ({ page, make, elementsOf }) => {
  const made = await make(lessonTypes.steps, 3, [])
  await click(page, '新建')
  await click(page, '确定')
  await expect(page.getByText('请填写内容！')).toBeVisible()
  await field(page, '答案').fill('猫')
  await click(page, '确定')
  await expect(page.getByText('新建成功！')).toBeVisible()
  await expect(row(page, '猫')).toContainText('正确')
  await page.reload()
  await expect(row(page, '猫')).toContainText('正确')
  expect(await elementsOf(made)).toEqual([expect.objectContaining({ Static: uses.dynamic, Correct: 1 })])
})

test('links survive a save while a search hides one of them', async ({ page, make, elementsOf }) => {
  const made = await make(lessonTypes.combined, pageTypes.reading, [
    { Title: '猫', Static: uses.dynamic },
    { Title: '猫尾巴' },
    { Title: '小鱼' },
  ])
  const masters = async () => (await elementsOf(made)).map(({ Mid }) => Mid)
  const [cat] = made.ids.map(String)
  await editRow(page, '猫')
  await page.getByText('选择从题目').click()
  for (const title of ['猫尾巴', '小鱼']) await page.getByRole('option', { name: title }).click()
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

test('elements are brought in line together, and stay so', async ({ page, make, elementsOf }) => {
  const box = { Static: uses.dynamic, Top0: 10, Height0: 8 }
  const made = await make(lessonTypes.combined, pageTypes.free, [
    { ...box, Title: '甲', Left0: 10, Width0: 20 },
    { ...box, Title: '乙', Left0: 60, Width0: 5 },
    { ...box, Title: '丙', Left0: 70, Width0: 12 },
  ])
  const lefts = async () => (await elementsOf(made)).map(({ Left0 }) => Left0)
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

test('ticked elements are edited one after another, each as it is by then', async ({ page, make, elementsOf, post }) => {
  const made = await make(lessonTypes.combined, pageTypes.free, [{ Title: '甲' }, { Title: '乙' }, { Title: '丙' }])
  for (const id of made.ids) await tick(page, id)
  await page.locator('footer').getByRole('button', { name: '编辑', exact: true }).click()
  await field(page, '题目').fill('甲甲')
  await post('author', 'lesson/updateitem', { body: { staytime: 9 }, query: { id0: made.ids[1]! } })
  const saved = watch(page, 'lesson/updateitem')
  await click(page, '暂存')
  await expect(field(page, '题目')).toHaveValue('乙')
  await field(page, '题目').fill('乙乙')
  await click(page, '确定')
  await expect(field(page, '题目')).toHaveValue('丙')

  await post('author', 'lesson/deleteitems', { body: [made.ids[2]] })
  await field(page, '题目').fill('丙丙')
  await click(page, '确定')
  await expect(page.getByText('更新失败！')).toBeVisible()
  await expect(field(page, '题目')).toHaveValue('丙丙')
  await click(page, '取消')
  await expect(page.getByRole('dialog')).toBeHidden()
  expect(saved).toHaveLength(3)
  expect((await elementsOf(made)).map(({ Title, Staytime }) => [Title, Staytime])).toEqual([
    ['甲甲', 1],
    ['乙乙', 9],
  ])
})
