/*
 * Draws on a worksheet with the mouse, saves the record, and checks that the ink lies on the same
 * item when the record is opened again at other window sizes. One helper makes the strokes; the
 * other reads the ink canvas back and returns the texts of the items whose centre is inked, so
 * that ink can be compared with titles. Both take their positions from bounding boxes at the
 * moment of use, so they find an item wherever the present size and zoom have put it.
 */
import type { Locator, Page } from '@playwright/test'
import { answerKinds } from '../records/item0'
import { pageTypes } from '../records/item'
import { click } from './actions'
import { createLesson, element, lessonPage, picture } from './reader/lessons'
import { expect, test } from './start'

const animals = ['大象', '小狗', '小兔', '小猫', '老虎', '狮子', '小鸟', '青蛙']
const tablet = { width: 820, height: 1180 }
const laptop = { width: 1366, height: 700 }

/** Draws a short line through the middle of something on the page. */
async function mark(page: Page, target: Locator) {
  await target.scrollIntoViewIfNeeded()
  // Measured after the scrolling, because the mouse works in window coordinates and these change
  // when the page scrolls.
  const { x, y, width, height } = (await target.boundingBox())!
  // The stroke runs from 40% to 60% of the width at half height, so it crosses the centre, where
  // the ink is looked for later.
  await page.mouse.move(x + 0.4 * width, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + 0.6 * width, y + height / 2, { steps: 5 })
  await page.mouse.up()
}

/** Returns which of the targets have ink in their middle. */
async function marked(page: Page, targets: Locator[]) {
  const found = []
  for (const target of targets) {
    const box = (await target.boundingBox())!
    const hasInk = await page.locator('.page-ink .bitmap').evaluate((canvas: HTMLCanvasElement, { x, y, width, height }) => {
      const area = canvas.getBoundingClientRect()
      // A canvas that isn't laid out has no width, and dividing by it would give no usable scale.
      if (!area.width) return false
      // Canvas pixels for one window pixel. A canvas of 1640 pixels shown 820 wide gives 2, and
      // the sample is then 9 by 9 pixels around the centre.
      const k = canvas.width / area.width
      const [left, top] = [(x + width / 2 - area.left) * k, (y + height / 2 - area.top) * k]
      const pixels = canvas.getContext('2d')!.getImageData(left - 2 * k, top - 2 * k, 4 * k + 1, 4 * k + 1).data
      // Every fourth byte is a pixel's opacity, from 0 to 255; up to 30 counts as no ink.
      return pixels.some((value, i) => i % 4 === 3 && value > 30)
    }, box)
    if (hasInk) found.push(await target.innerText())
  }
  return found
}

/** Waits until the record is drawn and its ink lies on one target alone. */
const expectMarked = (page: Page, targets: Locator[], title: string) =>
  expect(async () => expect(await marked(page, targets)).toEqual([title])).toPass()

const saveRecord = async (page: Page) => {
  await click(page, '保存成绩')
  await page.getByLabel('记录标题').press('Enter')
  await expect(page.getByText('成绩保存成功！')).toBeVisible()
}

test('a mark stays on what the child marked, zoomed in, on another screen and at each opening', async ({
  page,
  people,
  post,
  signIn,
}) => {
  const question = lessonPage({
    Type: pageTypes.choice,
    Title: '谁的鼻子最长？',
    elements: animals.map((Title, i) => element({ Title, Correct: i ? answerKinds.wrong : answerKinds.right })),
  })
  // The blanks lie on a diagonal: 空0 at left 10 and top 20, 空1 at 50 and 45, 空2 at 90 and 70.
  const places = [10, 50, 90].map((Left0) => ({ Left0, Width0: 8, Fsize0: 3 }))
  const worksheet = {
    ...lessonPage({ Picfilecontent: picture('题'), Bgfixed: 1, Bgheight: 100 }),
    itemvs: places.map((place, i) => element({ Title: `空${i}`, ...place, Top0: 20 + 25 * i, Seq: 10 * (i + 1) })),
  }
  const lid = await createLesson(post, { itemvs: [question, worksheet] })
  await page.setViewportSize(tablet)
  await signIn('author', `/#/showlessonread?lid=${lid}`)
  const answer = (title: string) => page.locator('.page').getByText(title, { exact: true }).first()

  await click(page, '手写')
  await mark(page, answer('大象'))
  await click(page, '下一页')
  await click(page, '播放设置')
  await page.getByRole('tab', { name: '显示' }).click()
  await page.getByRole('slider', { name: '缩放比例' }).fill('1.6')
  await click(page, '关闭')
  // At this zoom it is beyond the window's edge.
  await mark(page, answer('空2'))
  await saveRecord(page)

  for (const size of [laptop, tablet, laptop]) {
    await page.setViewportSize(size)
    await page.goto(`/#/showlessonread?lid=${lid}&from=kidmgmt&userid=${people.author.ID}`)
    // An address that differs only after the # doesn't load the page anew. The reload does, so the
    // ink has to come from the saved record.
    await page.reload()
    await expectMarked(page, animals.map(answer), '大象')
    await click(page, '下一页')
    await expect
      .poll(() =>
        marked(
          page,
          [0, 1, 2].map((i) => answer(`空${i}`)),
        ),
      )
      .toEqual(['空2'])
  }
  // The browser's own print shows the whole page, without the buttons.
  await page.emulateMedia({ media: 'print' })
  await expect(answer('空2')).toBeInViewport({ ratio: 0.99 })
  await expect(page.getByRole('button', { name: '导出PDF' })).toBeHidden()
})
