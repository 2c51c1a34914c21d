import { createLesson, element, lessonPage } from './reader/lessons'
import { expect, test } from './start'

test('a child is told that a page goes on below, until he has seen its end', async ({ page, post, signIn }) => {
  const high = lessonPage({ elements: [element({ Title: '第一句' }), element({ Title: '第二句' })] })
  high.itemvs![1]!.Top0 = 60
  const itemvs = [high, lessonPage({ elements: [element({ Title: '只有一句' })] })]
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
})
