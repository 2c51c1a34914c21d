/*
 * Works through the settings dialog one tab at a time and checks what a setting changes on the
 * page and on the server. Tests sign in as a role, open the dialog at a tab, and use `post` with a
 * role of its own to prepare data or read it back without the page. Sounds are checked through a
 * list that the browser fills from inside, so the recording has to be set up before the page that
 * plays them is loaded.
 */
import type { Page } from '@playwright/test'
import { audioFolders } from '../records/folders'
import { sysNodes } from '../records/sys'
import { startOutsideService } from '../server/testing/outsideService'
import { expectAccessible } from './accessibility'
import { click, recordRequests } from './actions'
import { createLesson, element, lessonPage, picture, sound } from './reader/lessons'
import { expect, test } from './start'

/**
 * The dialog must already be open. Without `exact`, Playwright would accept any tab whose name
 * merely contains the text.
 */
const showTab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true }).click()
async function openTab(page: Page, name: string) {
  await click(page, '用户设置')
  await showTab(page, name)
}
/**
 * Base64 has no comma, so the part after the first one is the whole content of the data URL.
 */
const contentOf = (dataUrl: string) => Buffer.from(dataUrl.split(',')[1]!, 'base64')

/** Records the URL, volume and rate of every sound that starts from now on. */
async function recordSounds(page: Page) {
  // The caller gets this array while it is still empty. Entries arrive later from the browser, so
  // tests poll it instead of reading it once.
  const sounds: { src: string; volume: number; rate: number }[] = []
  await page.exposeFunction('recordSound', (started: (typeof sounds)[number]) => sounds.push(started))
  // An init script runs before the page's own scripts on every later load, but not in a document
  // that is already open.
  await page.addInitScript(() => {
    const { play } = HTMLMediaElement.prototype
    HTMLMediaElement.prototype.play = function () {
      // Volume and rate are read at the moment of starting, so a value set after `play` would not
      // show up here. The path without the origin can be compared with the file names that the
      // server returns.
      Reflect.get(window, 'recordSound')({ src: new URL(this.src).pathname, volume: this.volume, rate: this.playbackRate })
      // The real `play` still runs, so the sound also ends and whatever follows it can start.
      return play.call(this)
    }
  })
  return sounds
}

test('each role sees its tabs, and only administrators read the keys', async ({ page, signIn, post }) => {
  for (const [who, count] of [
    ['student', 6],
    ['author', 7],
    ['administrator', 10],
  ] as const) {
    await signIn(who)
    await click(page, '用户设置')
    await expect(page.getByRole('dialog', { name: '设置' }).getByRole('tab')).toHaveCount(count)
  }
  // The dialog of the last round is still open, so this checks the administrator's, with all ten
  // tabs.
  await expectAccessible(page)
  // A missing tab doesn't stop anyone from asking the server directly, so the request itself is
  // made as an author and must be answered with code 1.
  expect(await post('author', 'sys/getvaluesyss', { body: { id: sysNodes.speechKeys } })).toMatchObject({ code: 1 })
})

test('only orientation and mask outlast a restart', async ({ page, signIn }) => {
  await signIn('student')
  await openTab(page, '显示')
  const box = (name: string) => page.getByRole('spinbutton', { name, exact: true })
  // 99 is beyond the limit: the reopened dialog below shows 30.
  await box('手柄大小').fill('99')
  await box('场景蒙版透明度').fill('0.4')
  await page.getByText('竖屏').click()
  await click(page, '关闭')
  await click(page, '用户设置')
  await expect(box('手柄大小')).toHaveValue('30')
  // Until here the size was kept, as 30. The reload puts it back to 15, while the mask and the
  // orientation stay.
  await page.reload()
  await openTab(page, '显示')
  await expect(box('手柄大小')).toHaveValue('15')
  await expect(box('场景蒙版透明度')).toHaveValue('0.4')
  await expect(page.getByRole('radio', { name: '竖屏' })).toBeChecked()
})

test('the handles in the designer follow their settings at once', async ({ page, signIn, post }) => {
  const lid = await createLesson(post, { itemvs: [lessonPage({ elements: [element({ Title: '春天来了' })] })] })
  await signIn('author', `/#/itemdesign?lid=${lid}`)
  // The handles belong to a selected element, so one is selected before the settings are opened.
  await page.getByText('春天来了').first().click()
  await openTab(page, '显示')
  await page.getByRole('spinbutton', { name: '手柄大小', exact: true }).fill('28')
  await page.getByRole('spinbutton', { name: '旋转手柄大小' }).fill('2')
  await click(page, '关闭')
  await expect(page.locator('.stick').first()).toHaveCSS('width', '28px')
  // The turning handle is set as a multiple of the other one: 2 × 28px = 56px.
  await expect(page.locator('.turn')).toHaveCSS('width', '56px')
})

test('a trial saves the voice and is replayed without a second synthesis', async ({ page, signIn, post }) => {
  const sounds = await recordSounds(page)
  const trials = recordRequests(page, 'au/testaudio')
  await signIn('author')
  await openTab(page, '语音合成参数')
  // The screen behind may have one too.
  const play = page.getByRole('dialog', { name: '设置' }).getByRole('button', { name: '播放', exact: true })
  await page.getByLabel('音色').selectOption({ label: '普通话男声' })
  // There is no text yet, so this click only brings up the message and must add neither a sound
  // nor a request to the lists.
  await play.click()
  await expect(page.getByText('请填写内容！')).toBeVisible()
  await page.getByLabel('文字').fill('我长大了，要去银行。')
  // Two quick clicks may lead to only one synthesis, which the counts of sounds and requests below
  // confirm.
  await page.getByRole('button', { name: '重新合成' }).dblclick()
  await expect.poll(() => sounds).toHaveLength(1)
  await play.click()
  // The replay has to use the same URL, volume and rate as the first sound.
  await expect.poll(() => sounds).toEqual([sounds[0], sounds[0]])
  expect(trials).toHaveLength(1)
  // Nothing was saved by hand, so the synthesis itself must have stored the voice and the text.
  expect(await post('author', 'au/getaudioset')).toMatchObject({ voice: 'cmn+m3', Txt: '我长大了，要去银行。' })
})

test('a fetched token is stored, and a refusal never becomes one', async ({ page, signIn, post }) => {
  const service = await startOutsideService()
  // Asks the server anew on each call, so it also sees what the page has just changed.
  const rowOf = async (title: string) =>
    (await post('administrator', 'sys/getvaluesyss', { body: { id: sysNodes.drawingKeys } })).find(
      ({ Title }: { Title: string }) => Title === title,
    )
  await post('administrator', 'sys/updatesys', { body: { id: (await rowOf('tokenurl')).ID, vstring: service.tokenurl } })
  await signIn('administrator')
  // The wait starts before the tab is opened, because a quick reply would otherwise be missed. A
  // request without a body has no post data, hence the fallback to false.
  const loaded = page.waitForResponse((reply) => reply.request().postData()?.includes(`"id":${sysNodes.drawingKeys}`) ?? false)
  await openTab(page, '智能绘画密钥')
  await loaded
  // Both client fields are still to be filled in, so this attempt is refused. The update after it
  // must then find no token to store.
  await click(page, '获取')
  await expect(page.getByText('获取AI绘画token失败！')).toBeVisible()
  await click(page, '更新')
  await expect(page.getByText('请先获取token！')).toBeVisible()
  await page.getByLabel('client_id').fill('key')
  await page.getByLabel('client_secret').fill('secret')
  await click(page, '获取')
  await expect(page.getByLabel('token', { exact: true })).toHaveValue('fresh')
  await click(page, '更新')
  // Once stored, the token appears as the old one.
  await expect(page.getByLabel('oldtoken')).toHaveValue('fresh')
  expect((await rowOf('apiKey')).Vstring).toBe('')
  service.close()
})

test('an uploaded background reaches the lists and the designer, until it is restored', async ({ page, signIn, post }) => {
  const lid = await createLesson(post, { itemvs: [lessonPage({ Title: '春' })] })
  await signIn('author', '/#/lessonmgmt')
  await openTab(page, '图片库')
  await click(page, '上传图片')
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: /添加|选择文件/ }).click()
  await (await chooser).setFiles({ name: '花园.svg', mimeType: 'image/svg+xml', buffer: contentOf(picture('花')) })
  await click(page, '上传')
  await showTab(page, '背景图片')
  await click(page, '花园')
  const [{ Filename }] = await post('author', 'pic/getpictures', { form: { userid: 1, title: '花园' } })
  await expect(page.locator('.screen-frame > .background')).toHaveAttribute('src', Filename)

  await page.goto(`/#/itemdesign?lid=${lid}`)
  const background = page.locator('.design-page .page-background')
  // The background chosen for the lists has not reached the designer, so the image found later
  // must come from the choice made there.
  await expect(background).toHaveJSProperty('childElementCount', 0)
  await click(page, '用户设置')
  // No tab is chosen here, so the dialog has to open with the background pictures in view.
  await click(page, '花园')
  await expect(background.locator('img')).toHaveAttribute('src', new RegExp(Filename))
  await click(page, '用户设置')
  await click(page, '恢复背景')
  await expect(background).toHaveJSProperty('childElementCount', 0)
})

test('music from the library plays in turn, and goes on when the dialog is closed', async ({ page, signIn, post }) => {
  for (const name of ['晨曲', '夜曲']) {
    const file = new File([contentOf(sound(0.2))], `${name}.wav`)
    await post('administrator', 'au/uploadaudios', { form: { tid: audioFolders.selectautreeID, userid: 0, file } })
  }
  const sounds = await recordSounds(page)
  // The clock is replaced before the page loads, so that the page's timers can be pushed on below.
  await page.clock.install()
  await signIn('student')
  await openTab(page, '音乐库')
  await click(page, '选择音乐')
  await click(page, '晨曲')
  await click(page, '夜曲')
  await click(page, '选择')
  await expect(page.getByRole('dialog', { name: '选择音乐' })).toBeHidden()

  await showTab(page, '背景音乐')
  await click(page, '顺序播放')
  await expect(page.getByText('请选择音乐！')).toBeVisible()
  // The pieces are chosen in the opposite order to their upload, which shows that they play in the
  // order of choosing.
  await click(page, '夜曲')
  await click(page, '晨曲')
  await click(page, '单曲循环')
  await expect(page.getByText('只能选择一个音乐！')).toBeVisible()
  await page.getByRole('spinbutton', { name: '音量' }).fill('50')
  await page.getByRole('spinbutton', { name: '速度' }).fill('2')
  await click(page, '顺序播放')
  await click(page, '关闭')
  // Each poll moves the page's timers on by 3 seconds, then counts the sounds. Three are needed to
  // see the list start over after its second piece.
  await expect.poll(() => page.clock.fastForward(3000).then(() => sounds.length)).toBeGreaterThan(2)
  const [morning, night] = await post('student', 'pic/getaudios')
  // Volume 50 in the dialog is 0.5 on the media element.
  expect(sounds.slice(0, 3)).toEqual([night, morning, night].map(({ Filename }) => ({ src: Filename, volume: 0.5, rate: 2 })))
})
