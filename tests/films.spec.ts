import { expectAccessible } from './accessibility'
import { click, recordRequests, tile } from './actions'
import { createLesson, element, lessonPage, sound } from './reader/lessons'
import { expect, test } from './start'

/** Creates lessons of one page. Each is read for the given seconds, and then turns at once. */
async function createSeasons(post: Parameters<typeof createLesson>[0], seconds: readonly number[]) {
  const ids: number[] = []
  for (const [i, Title] of [...'春夏秋冬'].entries()) {
    const elements = [element({ Title: `${Title}天到了`, Staytime: 0, Aufilecontent: sound(seconds[i]!) })]
    ids.push(await createLesson(post, { Title, itemvs: [lessonPage({ Staytime: 0, elements })] }))
  }
  return ids
}

test('a film begun at its third lesson plays 3, 4, 1, 2 by itself', async ({ page, signIn, post }) => {
  const ids = await createSeasons(post, [0.1, 20, 0.1, 0.1])
  await signIn('author', '/#/userfilmlesson?activename=forth')
  await click(page, '选择')
  await expect(page.getByText('请先新建课程电影！')).toBeVisible()
  await click(page, '课程电影')
  await click(page, '新建电影')
  await page.getByRole('textbox', { name: '电影标题' }).fill('四季')
  await click(page, '确定')
  await click(page, '制作课件')
  for (const title of '夏秋冬春') await tile(page, title).click()
  await click(page, '选择')
  await page.getByRole('dialog').getByText('四季').click()
  await expect(tile(page, '春')).toContainText('已选')

  await click(page, '课程电影')
  await expect(tile(page, '春')).toContainText('40')
  await tile(page, '春').click()
  await click(page, '顺序')
  await page.getByRole('textbox', { name: '顺序' }).fill('')
  await click(page, '确定')
  await expect(page.locator('.tile .title')).toHaveText([...'春夏秋冬'])
  await expectAccessible(page)

  const opened = recordRequests(page, 'lesson/getlesson?')
  await click(page, '播放电影')
  await expect(page.getByText('请选择课程！')).toBeVisible()
  await tile(page, '秋').click()
  // The box ticks the page for 不选, but not for playing.
  await page.locator('.el-checkbox').click()
  await click(page, '播放电影')
  await expect(page.getByRole('button', { name: '夏天到了' })).toBeVisible({ timeout: 20_000 })
  expect(opened.map(({ id }) => id)).toEqual([ids[2], ids[3], ids[0], ids[1]])
  await click(page, '返回')
  await expect(tile(page, '夏')).toContainText('上次播放')
  await click(page, '播放电影')
  await click(page, '接续上次播放')
  await expect(page.getByRole('button', { name: '夏天到了' })).toBeVisible()
})

test('a student who left his film in the fourth lesson goes on there another day', async ({ page, people, signIn, post }) => {
  const ids = await createSeasons(post, [0.1, 0.1, 0.1, 20])
  const { id: filmid } = await post('author', 'film/insertfilm', { body: { title: '四季' }, query: { kidid: people.student.ID } })
  await post('author', 'film/addfilmlessons', { body: ids, query: { filmid } })
  await signIn('student')
  await page.getByRole('link', { name: '课程电影' }).click()
  await tile(page, '秋').click()
  await expect(page.getByRole('button', { name: '冬天到了' })).toBeVisible({ timeout: 20_000 })
  await expect.poll(() => post('student', 'film/getfilmtitles')).toMatchObject([{ Lid0: ids[3] }])

  await signIn('student', '/#/kidfilmlesson')
  await expect(tile(page, '冬')).toContainText('上次播放')
  await expectAccessible(page)
  await tile(page, '春').click()
  await click(page, '接续上次播放')
  await expect(page.getByRole('button', { name: '冬天到了' })).toBeVisible()
})

test('a new film begins with the lesson that is chosen', async ({ page, signIn, post }) => {
  const ids = await createSeasons(post, [20, 0.1, 0.1, 0.1])
  const { id: filmid } = await post('author', 'film/insertfilm', { body: { title: '四季' } })
  await post('author', 'film/addfilmlessons', { body: ids, query: { filmid } })
  await signIn('author', '/#/userfilmlesson')
  await click(page, '播放电影')
  await expect(page.getByText('请选择课程！')).toBeVisible()
  await tile(page, '春').click()
  await click(page, '播放电影')
  await expect(page.getByRole('button', { name: '春天到了' })).toBeVisible()
})

test("the browser's back button leads to where the film is, not to where it was left before", async ({ page, signIn, post }) => {
  const ids = await createSeasons(post, [0.1, 20, 0.1, 0.1])
  const { id: filmid } = await post('author', 'film/insertfilm', { body: { title: '四季' } })
  await post('author', 'film/addfilmlessons', { body: ids, query: { filmid } })
  await signIn('author', `/#/userfilmlesson?filmlid0=${ids[0]}`)
  await tile(page, '春').click()
  await click(page, '播放电影')
  await expect(page.getByRole('button', { name: '夏天到了' })).toBeVisible()
  await page.goBack()
  await expect(tile(page, '夏')).toContainText('上次播放')
})

test('a film goes on by itself after a tunnel and where it was after a reload, and an ordinary lesson of another day is none', async ({
  page,
  signIn,
  post,
}) => {
  const [first, second, ...rest] = await createSeasons(post, [0.1, 20, 0.1, 0.1])
  const remember = () => page.evaluate((list) => localStorage.setItem('filmlist', list), [first, second, ...rest].join())
  await signIn('author', '/nothing')
  await remember()
  await page.goto(`/#/showlessonread?lid=${first}&from=userfilmlesson&filmid=1`)
  await expect(page.getByRole('button', { name: '开始' })).toBeVisible()
  await page.route('**/getlesson?*', (route) => route.abort())
  await click(page, '开始')
  await expect(page.getByText('没有连上服务器')).toBeVisible({ timeout: 40_000 })
  await page.unroute('**/getlesson?*')
  await expect(page.getByRole('button', { name: '夏天到了' })).toBeVisible()
  await page.reload()
  await expect(page.getByRole('button', { name: '夏天到了' })).toBeVisible()

  // The browser dies, and doesn't drop the film.
  await page.goto('/nothing')
  await remember()
  await page.goto(`/#/showlessonread?lid=${rest[0]}&from=userlesson`)
  await click(page, '开始')
  await expect(page.getByRole('button', { name: '学完了' })).toBeVisible()
})
