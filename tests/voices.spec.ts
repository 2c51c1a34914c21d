/*
 * Checks that a lesson keeps the same words in several voices, in the reader, in the designer, in
 * lesson files and when pages are copied. The voices are told apart by the length of their sounds
 * alone. A replaced `play` writes the URL of each sound to the `data-played` attribute of the root
 * element, and the helpers wait for that attribute and measure the sound behind it. The second
 * voice must be recorded and chosen before it can be swapped with the default one.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { uses } from '../records/item0'
import type { Lesson } from '../records/lesson'
import { cuesOf } from '../records/links'
import type { Lessonaudio } from '../records/media'
import { click } from './actions'
import { createLesson, element, lessonPage, picture, sound } from './reader/lessons'
import { expect, test } from './start'

/**
 * Comparing to one decimal place allows a difference of less than 0.05 seconds, so 0.25 and 0.5
 * can't be confused.
 */
const [teacherSeconds, motherSeconds] = [0.25, 0.5]
const bytesIn = (url: string) => Buffer.from(url.split(',')[1]!, 'base64')
/**
 * Makes a new element on each call, so that two pages don't share one.
 */
const grass = () => element({ Title: '小草', Aufilecontent: sound(teacherSeconds) })

async function pickFile(page: Page, command: string, name: string, buffer: Buffer) {
  // Listening starts before the click, since the chooser may open before the click has returned.
  const chooser = page.waitForEvent('filechooser')
  await click(page, command)
  await (await chooser).setFiles({ name, mimeType: 'application/octet-stream', buffer })
}
/**
 * A lesson file is a JSON list, here with a single lesson. The given fields come last, so they can
 * replace the type and the title.
 */
const openLessonFile = (page: Page, lesson: Partial<Lesson>) =>
  pickFile(page, '打开', '春天.vorn', Buffer.from(JSON.stringify([{ Type: 2, Title: '春天', ...lesson }])))

/** Creates the voice 妈妈 in the designer and gives 小草 a sound in it. */
async function recordMother(page: Page) {
  await click(page, '播放设置')
  await click(page, '新建声音')
  // An empty title must be refused with a message before the real one is entered.
  await page.getByLabel('声音标题').press('Enter')
  await expect(page.getByText('请选择输入声音标题！')).toBeVisible()
  await page.getByLabel('声音标题').fill('妈妈')
  await page.getByLabel('声音标题').press('Enter')
  await page.getByLabel('选择声音').selectOption('妈妈')
  // The edit button shows that the new voice is the chosen one, so the upload below goes to it and
  // not to the default voice.
  await expect(page.getByRole('button', { name: '编辑声音' })).toBeVisible()
  await click(page, '下一个')
  await click(page, '编辑题目')
  await page.getByRole('button', { name: /标题语音/ }).click()
  await pickFile(page, '上传', '妈妈.wav', bytesIn(sound(motherSeconds)))
  // The uploaded sound is played at once, so the attribute tells that it has arrived. This relies
  // on nothing having been played before in the same document.
  await expect(page.locator('html')).toHaveAttribute('data-played')
  // Both dialogs have a button of this name. The one for the sound is confirmed first, and each
  // has to be gone before the test goes on.
  for (const dialog of [page.getByRole('dialog', { name: '语音合成' }), page.getByRole('dialog', { name: /编辑/ })]) {
    await dialog.getByRole('button', { name: '确定', exact: true }).click()
    await expect(dialog).toBeHidden()
  }
}

async function swapWithDefault(page: Page) {
  // Swaps with whichever voice is chosen at the moment, so the caller has to choose one first.
  await click(page, '与 “默认声音” 互换音频')
  await expect(page.getByText('修改成功！')).toBeVisible()
}

/** Notes the URL of every sound that is played. */
test.beforeEach(({ page }) =>
  page.addInitScript(() => {
    // The original is not called, so nothing is heard and no sound ever ends. Being async, the
    // replacement still returns a promise, as the real `play` does.
    HTMLMediaElement.prototype.play = async function () {
      document.documentElement.dataset.played = this.src
    }
  }),
)

/** Taps 小草 in the reader and returns the length of the sound that plays, in seconds. */
async function tapGrass(page: Page) {
  // Without this, the wait below would be satisfied by the previous sound.
  await page.evaluate(() => delete document.documentElement.dataset.played)
  await page.locator('.reading-page').getByText('小草').filter({ visible: true }).first().click()
  await expect(page.locator('html')).toHaveAttribute('data-played')
  // Measured inside the page, where the URL can be fetched as the page itself would and an audio
  // decoder is at hand.
  return page.evaluate(async () => {
    const bytes = await (await fetch(document.documentElement.dataset.played!)).arrayBuffer()
    // The context is only there to decode. Its rate of 8000 changes the number of samples but not
    // the length in seconds: 0.25 seconds become 2000 samples.
    return (await new OfflineAudioContext(1, 1, 8000).decodeAudioData(bytes)).duration
  })
}

test('a second voice is recorded, chosen while playing, swapped with the default voice and deleted', async ({
  page,
  post,
  signIn,
}) => {
  // Both pages have the word, but the second voice is recorded on the first page only.
  const lid = await createLesson(post, { itemvs: [lessonPage({ elements: [grass()] }), lessonPage({ elements: [grass()] })] })
  const play = () => page.goto(`/#/showlessonread?lid=${lid}&from=userlesson`)
  const design = () => page.goto(`/#/itemdesign?lid=${lid}`)
  await signIn('author', `/#/itemdesign?lid=${lid}`)
  await recordMother(page)

  await play()
  expect(await tapGrass(page)).toBeCloseTo(teacherSeconds, 1)
  await click(page, '下一页')
  await click(page, '播放设置')
  await page.getByLabel('选择声音').selectOption('妈妈')
  await click(page, '暂存')
  await page.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('声音切换完成！')).toBeVisible()
  // The page stays, and it has no sound in this voice.
  expect(await tapGrass(page)).toBeCloseTo(teacherSeconds, 1)
  await click(page, '上一页')
  // The first page has a sound in the chosen voice, so the length goes from 0.25 to 0.5.
  expect(await tapGrass(page)).toBeCloseTo(motherSeconds, 1)

  await design()
  await expect(page.getByRole('dialog', { name: '工具' })).toBeHidden()
  await click(page, '播放设置')
  await page.getByLabel('选择声音').selectOption('妈妈')
  // From here on the default voice holds the 0.5 second sound and 妈妈 the 0.25 second one. Deleting
  // 妈妈 therefore removes the teacher's sound, and the last tap must give 0.5.
  await swapWithDefault(page)
  await click(page, '删除声音')
  await page.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '确定' }).click()
  // The list ends with the default voice, so no other voice follows it any more.
  await expect(page.getByLabel('选择声音')).toHaveText(/默认声音$/)
  await play()
  expect(await tapGrass(page)).toBeCloseTo(motherSeconds, 1)
})

test('in a lesson file the swap outlasts saving and opening', async ({ page, signIn }) => {
  await signIn('author', '/#/offlinefile')
  await openLessonFile(page, { itemvs: [lessonPage({ elements: [grass()] })] })
  await page.getByRole('link', { name: '设计' }).click()
  await recordMother(page)
  await swapWithDefault(page)
  await click(page, '返回')
  await expect(page.getByRole('dialog', { name: '工具' })).toBeHidden()
  await page.getByLabel('全选').click()
  await click(page, '保存')
  // The download is awaited before the click that starts it. Its path is available only once the
  // file is complete.
  const saved = page.waitForEvent('download')
  await click(page, '确定')
  const file = readFileSync(await (await saved).path())

  // The reload makes sure that the lesson is read from the saved file and not from what the page
  // still holds.
  await page.reload()
  await pickFile(page, '打开', '春天.vorn', file)
  await page.getByRole('link', { name: '播放' }).click()
  expect(await tapGrass(page)).toBeCloseTo(motherSeconds, 1)
  await click(page, '播放设置')
  await page.getByLabel('选择声音').selectOption('妈妈')
  await click(page, '确定')
  await expect(page.getByText('声音切换完成！')).toBeVisible()
  // The swap went both ways: the default voice gave 0.5 above, and 妈妈 now gives 0.25.
  expect(await tapGrass(page)).toBeCloseTo(teacherSeconds, 1)
})

test('a page goes into a lesson file and from there into another lesson, with media, links, cues and voices', async ({
  page,
  post,
  signIn,
}) => {
  const [teachers, mothers] = [sound(teacherSeconds), sound(motherSeconds)]
  // The second sound hangs on the word through `Alterid`, which equals its `Auid`, and on voice 3
  // of the lesson created below.
  const word = element({
    Title: '小草',
    Aufilecontent: teachers,
    Auid: 7,
    audios: [{ Alterid: 7, Lessonaudioid: 3, Aufilecontent: mothers }],
  } as never)
  // The cue refers to the word by its ID, and so does `Mid` in the next element. Both have to
  // follow when the copied word gets a new ID.
  const Audioids = JSON.stringify([{ ID: word.ID, Title: '小草', T1: 1, T2: 2 }])
  const linked = element({ Title: '图', Static: uses.static, Mid: String(word.ID), Audioids, Picfilecontent: picture('草') })
  const itemvs = [lessonPage({ Title: '草地', elements: [word, linked] })]
  await createLesson(post, { Title: '原课', itemvs, lessonaudios: [{ ID: 3, Title: '妈妈' }] } as never)
  // Every lesson numbers its first voice 1, whoever speaks.
  const father = { lessonaudios: [{ ID: 1, Title: '爸爸' }] } as object
  const lid = await createLesson(post, father)

  // `tab` says where the source lesson is, online or offline. The insert button is first pressed
  // with no page chosen, to see the message that asks for one.
  async function insertPage(tab: string, lesson: string, done: string) {
    await click(page, '插入')
    await click(page, '复制页面或题目')
    const dialog = page.getByRole('dialog', { name: '选择目标' })
    await dialog.getByRole('tab', { name: tab }).click()
    await dialog.getByText(lesson).click()
    await click(page, '插入页面')
    await expect(page.getByText(tab === '在线' ? '请选择要下载的页面！' : '请选择要上传的页面！')).toBeVisible()
    await dialog.getByText('草地').click()
    await click(page, '插入页面')
    await click(page, '确定')
    await expect(page.getByText(done)).toBeVisible()
    await expect(page.locator('.design-page')).toContainText('小草')
  }
  await signIn('author', '/#/offlinefile')
  await openLessonFile(page, { ...father, itemvs: [lessonPage({ Title: '封面' })] })
  await page.getByRole('link', { name: '设计' }).click()
  await insertPage('在线', '原课', '下载并插入到离线成功！')
  await page.goto(`/#/itemdesign?lid=${lid}`)
  // This lesson was created with a voice but no pages, so the inserted page will be its first.
  await expect(page.getByText('这门课程还没有页面')).toBeVisible()
  await insertPage('离线', '春天', '上传到在线成功！')

  const voices: Lessonaudio[] = await post('author', 'lessonaudio/getlessonaudios', { body: { lessonid: lid } })
  // 妈妈 is added behind 爸爸 and doesn't take his place, although voices are numbered separately in
  // each lesson.
  expect(voices.map(({ Title }) => Title)).toEqual(['默认声音', '爸爸', '妈妈'])
  const mother = voices[2]!
  // 0 asks for the page in the default voice, another number for the page in that voice.
  const pageIn = async (lessonaudioid: number) =>
    ((await post('author', 'lesson/getlesson', { body: { id: lid }, query: { lessonaudioid } })) as Lesson).itemvs![0]!
  const bytesOf = async (url: string) => (await page.request.get(url)).body()
  const { itemvs: [copiedWord] = [], itemvstatics: [copiedPicture] = [] } = await pageIn(0)
  // `Mid` is text and the cue's ID a number, but both must name the copied word.
  expect([copiedPicture!.Mid, cuesOf(copiedPicture!)[0]!.ID]).toEqual([String(copiedWord!.ID), copiedWord!.ID])
  expect(String(await bytesOf(copiedPicture!.Picfilename))).toContain('草')
  // Equal bytes show that the sound came through both copies unchanged.
  expect(await bytesOf(copiedWord!.Aufilename)).toEqual(bytesIn(teachers))
  expect(await bytesOf((await pageIn(mother.ID)).itemvs![0]!.Aufilename)).toEqual(bytesIn(mothers))
})
