import { pageTypes } from '../records/item'
import { answerKinds, uses } from '../records/item0'
import { createLesson, element, lessonPage, sound } from './reader/lessons'
import { installFakePlayback } from './reader/player'
import { click } from './actions'
import { expect, test } from './start'

const words = ['种子', '小芽', '小树', '大树']
const ordering = () =>
  lessonPage({
    Title: '小树怎样长大？',
    Type: pageTypes.ordering,
    elements: words.map((Title) => element({ Title, Correct: answerKinds.right })),
  })

test('the page scrolls to what is read and to what is asked, and its navigation covers none of it', async ({
  page,
  post,
  signIn,
}) => {
  const poem = lessonPage({
    elements: [element({ Title: '第一句' }), element({ Title: '第二句' }), element({ Title: '【？】只鸟', Content: '3' })],
  })
  poem.itemvs!.forEach((line, i) => Object.assign(line, { Top0: i * 40, Top1: i * 40 }))
  await page.setViewportSize({ width: 1280, height: 720 })
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, { itemvs: [poem] })}`)
  const begin = page.getByRole('button', { name: '开始' })
  await expect(begin).toBeVisible()
  const question = page.getByText('？只鸟')
  await expect(question).not.toBeInViewport()
  await begin.click()
  await expect(page.getByRole('dialog', { name: '请输入数字' })).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(question).toBeInViewport({ ratio: 1 })
  const [asked, navigation] = await Promise.all([question.boundingBox(), page.locator('.page-navigation').boundingBox()])
  expect(asked!.y + asked!.height).toBeLessThan(navigation!.y)
})

test('a poem that is higher than the window is followed line by line, past a blank one, and also when it is read again', async ({
  page,
  post,
  signIn,
}) => {
  const lines = ['静夜思', '李白', '', '床前明月光', '疑是地上霜', '举头望明月', '低头思故乡']
  const poem = element({ Title: lines.join('\n'), Fsize0: 9, Width0: 60, Height0: 90, Aufilecontent: sound(1) })
  const lid = await createLesson(post, { itemvs: [lessonPage({ Type: pageTypes.free, elements: [poem] })] })
  const { run } = await installFakePlayback(page, await post('author', 'lesson/getlesson', { body: { id: lid } }))
  await page.setViewportSize({ width: 1366, height: 625 })
  await signIn('author', `/#/showlessonread?lid=${lid}`)
  await click(page, '播放设置')
  await page.getByRole('tab', { name: '朗读' }).click()
  await page.getByRole('slider', { name: '题目复读次数' }).fill('1')
  await click(page, '暂存')
  await page.clock.pauseAt(Date.now() + 60_000)
  await click(page, '开始')
  let read = ''
  for (let step = 0; step < 40; step++) {
    await run(0.1)
    for (const spoken of await page.locator('.spoken:not(:empty)').all()) {
      await expect(spoken).toBeInViewport({ ratio: 1 })
      read += await spoken.textContent()
    }
  }
  expect(read).toMatch(/[床前明光].*[举头望].*[床前明光].*[举头望]/)
})

test('a star that is earned above the window comes into view', async ({ page, post, signIn }) => {
  const star = element({ Title: '⭐', Static: uses.star, Star: 3 })
  const solved = lessonPage({ Type: pageTypes.free, elements: [star, element({ Title: '花', Correct: answerKinds.right })] })
  solved.itemvs![1]!.Top0 = 80
  await page.setViewportSize({ width: 1366, height: 625 })
  await signIn('author', `/#/showlessonread?lid=${await createLesson(post, { itemvs: [solved] })}`)
  await page.getByText('花').click()
  await expect(page.getByText('⭐')).toBeInViewport({ ratio: 1 })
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

test('the page numbers stand still when the large button goes', async ({ page, post, signIn }) => {
  const itemvs = ['春', '夏', '秋'].map((Title) => lessonPage({ elements: [element({ Title, Staytime: 60 })] }))
  const lid = await createLesson(post, { itemvs })
  await signIn('author', `/#/showlessonread?lid=${lid}`)
  for (const width of [1280, 800, 390]) {
    await page.setViewportSize({ width, height: 800 })
    await page.reload()
    const [numbers, begin] = [page.locator('.page-navigation > .pages'), page.getByRole('button', { name: '开始' })]
    await expect(begin).toBeVisible()
    const place = await numbers.boundingBox()
    await begin.click()
    await expect(page.locator('.way-on')).toBeHidden()
    expect(await numbers.boundingBox()).toEqual(place)
  }
})
