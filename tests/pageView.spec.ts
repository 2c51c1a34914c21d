import { pageTypes } from '../records/item'
import { answerKinds } from '../records/item0'
import { createLesson, element, lessonPage, picture } from './reader/lessons'
import { expect, test } from './start'

const words = ['种子', '小芽', '小树', '大树']
const ordering = () =>
  lessonPage({
    Title: '小树怎样长大？',
    Type: pageTypes.ordering,
    elements: words.map((Title) => element({ Title, Correct: answerKinds.right })),
  })

test('a child is told that a page goes on below, until he has seen its end', async ({ page, post, signIn }) => {
  const high = lessonPage({ elements: [element({ Title: '第一句' }), element({ Title: '第二句' })] })
  high.itemvs![1]!.Top0 = 60
  const scan = lessonPage({ Picfilecontent: picture('页'), elements: [element({ Title: '题目' })] })
  const itemvs = [high, lessonPage({ elements: [element({ Title: '只有一句' })] }), scan]
  await page.setViewportSize({ width: 1366, height: 625 })
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, { itemvs })}`)
  const more = page.getByRole('button', { name: '下面还有' })
  await expect(page.getByText('第二句')).not.toBeInViewport()
  await more.click()
  await expect(page.getByText('第二句')).toBeInViewport({ ratio: 1 })
  await expect(more).toBeHidden()
  // Empty paper is nothing to scroll to.
  await page.getByRole('button', { name: '下一页', exact: true }).click()
  await expect(page.getByText('只有一句')).toBeVisible()
  await expect(more).toBeHidden()
  // The last lines of a worksheet are hidden on an upright tablet.
  await page.setViewportSize({ width: 768, height: 1024 })
  await page.getByRole('button', { name: '下一页', exact: true }).click()
  await expect(page.getByText('题目')).toBeVisible()
  await expect(more).toBeVisible()
})

test('on an upright phone a child hears once that a page is larger on its side', async ({ page, post, signIn }) => {
  const itemvs = [ordering(), lessonPage({ elements: [element({ Title: '春天' })] })]
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, { itemvs })}`)
  const hint = page.getByText('横过来，字更大')
  await page.getByRole('button', { name: '开始' }).click()
  await expect(hint).toBeHidden()
  await page.getByRole('button', { name: '下一页', exact: true }).click()
  await expect(hint).toBeVisible()
})

test('by keyboard a page that turns has its answers at hand, and an answer that moved keeps the focus', async ({
  page,
  post,
  signIn,
}) => {
  const itemvs = [lessonPage({ elements: [element({ Title: '春天' })] }), ordering()]
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, { itemvs })}`)
  await expect(page.locator('.reading-page > .scroller > .page')).toBeFocused()
  for (const stop of [page.locator('.element-face'), page.getByRole('button', { name: '开始' })]) {
    await page.keyboard.press('Tab')
    await expect(stop).toBeFocused()
  }
  await page.keyboard.press('PageDown')
  const seed = page.locator('.item-card', { hasText: '种子' })
  await expect(seed).toBeVisible()
  for (let i = 0; i <= words.length && !(await seed.evaluate((each) => each === document.activeElement)); i++)
    await page.keyboard.press('Tab')
  await expect(seed).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(page.locator('.item-card').nth(1)).toHaveText('种子')
  await expect(seed).toBeFocused()
})
