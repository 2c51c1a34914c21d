/*
 * Tests in a browser how sounds are synthesised, recorded, cut, uploaded and replaced, in the page
 * editor, in a lesson file and in the sound library. The `lesson` fixture creates two pages and
 * wraps `play`, so that `window.played` collects what is heard. `lastPlayed` reads that list, and
 * `itemOf` fetches the first page's record to show what was really stored. A test that calls
 * `lastPlayed` has to ask for `lesson`, and a reload empties the list.
 */
import type { Page } from '@playwright/test'
import { type Item, pageTypes } from '../records/item'
import { lessonTypes } from '../records/lesson'
import { ffmpeg } from '../server/media/ffmpeg'
import { expectAccessible } from './accessibility'
import { choose, click, tick } from './actions'
import { lessonPage, sound } from './reader/lessons'
import { expect, test as base } from './start'

declare global {
  interface Window {
    /** the URLs of the sounds played, in order */
    played: string[]
    /**
     * the stream that the page got last; set only by the test of the countdown, which wraps
     * `getUserMedia`
     */
    microphone: MediaStream
  }
}

interface TestLesson {
  lid: number
  /** IDs of its pages: 小草, 花儿 */
  ids: number[]
}
interface Fixtures {
  /** an author's lesson with two pages that have no sounds yet */
  lesson: TestLesson
  /**
   * reads the lesson's first page, 小草, from the server at each call
   */
  itemOf(lesson: TestLesson): Promise<Item>
}
const test = base.extend<Fixtures>({
  lesson: async ({ post, page }, use) => {
    const { id: lid } = await post('author', 'lesson/insertlesson', { body: { title: '春天', type: lessonTypes.pages } })
    const ids: number[] = []
    // The pages get the places 10 and 20, so 小草 comes first, and `ids` has the same order.
    for (const [seq, title] of ['小草', '花儿'].entries())
      ids.push(
        (await post('author', 'lesson/insertitem', { body: { title, lid, pid: 0, seq: 10 * (seq + 1), type: pageTypes.choice } }))
          .id,
      )
    // Runs in each new document before the page's own scripts, so no sound is missed and the list
    // starts empty after a reload.
    await page.addInitScript(() => {
      window.played = []
      const { play } = HTMLMediaElement.prototype
      HTMLMediaElement.prototype.play = function () {
        // Noted when `play` is called, so a sound that then fails to play is counted too.
        window.played.push(this.src)
        return play.call(this)
      }
    })
    await use({ lid, ids })
  },
  itemOf: ({ post }, use) => use(async ({ lid }) => (await post('author', 'lesson/getitems', { body: { lid, pid: 0 } }))[0]),
})
test.use({
  // Chromium then offers an artificial microphone and grants access to it without asking. These
  // arguments replace any that were configured, while the other launch options stay.
  launchOptions: async ({ launchOptions }, use) =>
    use({ ...launchOptions, args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'] }),
})

/** Waits until `count` sounds have played, and returns the last one's content as the browser's cache has it. */
async function lastPlayed(page: Page, count: number): Promise<string> {
  // `count` runs from the last load of the document and not from the last call, so the second
  // sound on a page needs a 2.
  await page.waitForFunction((count) => window.played.length >= count, count)
  // The cached copy is what was heard, even if the server has another file by now. Decoding it as
  // text loses bytes that are not UTF-8, but is enough to tell two sounds apart.
  return page.evaluate(async () => await (await fetch(window.played.at(-1)!, { cache: 'force-cache' })).text())
}

async function openSound(page: Page, title: string) {
  await page.getByRole('row', { name: title }).getByRole('button', { name: '编辑', exact: true }).click()
  // Matches with or without the （还没有） that the name has while there is no sound.
  await page.getByRole('button', { name: /^标题语音/ }).click()
  await expect(page.getByRole('dialog', { name: '语音合成' })).toBeVisible()
}

test('another voice is heard at once, and by whoever plays the page', async ({ page, signIn, lesson }) => {
  await signIn('author', `/#/itemmgmt?lid=${lesson.lid}`)
  await openSound(page, '小草')
  await click(page, '合成')
  const first = await lastPlayed(page, 1)
  await page.getByRole('combobox', { name: '音色' }).selectOption('普通话男声')
  await click(page, '合成')
  const second = await lastPlayed(page, 2)
  expect(second).not.toBe(first)

  await page.goto(`/#/showlessonread?lid=${lesson.lid}&from=userlesson`)
  // Only the part after # has changed, so `goto` alone would keep the document. The reload drops
  // what the editor held in memory and empties `played`, hence the count of 1 below.
  await page.reload()
  await click(page, '播放')
  // A stale copy of the earlier synthesis would show up here as `first`.
  expect(await lastPlayed(page, 1)).toBe(second)
})

test('a new title that was spoken is kept, and nothing else that is cancelled', async ({ page, signIn, lesson, itemOf }) => {
  await signIn('author', `/#/itemmgmt?lid=${lesson.lid}`)
  await page.getByRole('row', { name: '小草' }).getByRole('button', { name: '编辑', exact: true }).click()
  const field = (name: string) => page.getByRole('dialog', { name: '编辑题目' }).getByRole('textbox', { name, exact: true })
  await field('题目').fill('大树')
  await field('说明').fill('很高')
  await page.getByRole('button', { name: /^标题语音/ }).click()
  await click(page, '合成')
  // Cancelling before the sound was heard could come before the new title is stored.
  await lastPlayed(page, 1)
  await page.getByRole('dialog', { name: '语音合成' }).getByRole('button', { name: '取消' }).click()
  await expect(page.getByRole('dialog', { name: '语音合成' })).toBeHidden()
  // Going back from the speech dialog must not reset what was typed in the form beneath it.
  await expect(field('说明')).toHaveValue('很高')
  await click(page, '取消')
  await expect(page.getByRole('cell', { name: '大树' })).toBeVisible()
  // 大树 was stored when it was spoken, so the title and its sound agree. 很高 was merely typed, and
  // goes with the form.
  expect(await itemOf(lesson)).toMatchObject({ Title: '大树', Autxt: '大树', Content: '' })
})

test('settings that were not read are not overwritten by a synthesis', async ({ page, signIn, post, lesson }) => {
  // A speed is stored first, so that a synthesis which saved other settings over it would be
  // noticed.
  await post('author', 'au/updateaudioset', { body: { speed: 12 } })
  let failures = 0
  await page.route('**/au/getaudioset*', (route) => (failures++, route.abort()))
  await signIn('author', `/#/itemmgmt?lid=${lesson.lid}`)
  await openSound(page, '小草')
  // The client gives up after so many tries.
  await expect.poll(() => failures).toBe(8)
  // Lifted only after the last try, or a retry would read the settings after all and the test
  // would prove nothing.
  await page.unroute('**/au/getaudioset*')
  await click(page, '合成')
  await lastPlayed(page, 1)
  expect(await post('author', 'au/getaudioset')).toMatchObject({ speed: 12 })
})

test('a second is cut out of a recording and kept as WAV; without it the slot can speak again', async ({
  page,
  server,
  signIn,
  lesson,
  itemOf,
}) => {
  await signIn('author', `/#/itemmgmt?lid=${lesson.lid}`)
  await openSound(page, '小草')
  await click(page, '录制')
  await click(page, '开始录音')
  // The 3 with its point matches from 3.0 seconds on, which leaves enough to cut out the part from
  // 1 to 2.
  await expect(page.getByText('录音时长：3.')).toBeVisible()
  await click(page, '停止录音')
  // The recording plays by itself once it is stopped, so there is something to pause.
  await click(page, '暂停播放')
  await expect(page.getByText('播放时长：')).toBeVisible()
  await expectAccessible(page)
  await click(page, '继续播放')
  await page.getByLabel('开始时间（秒）').fill('1')
  await page.getByLabel('结束时间（秒）').fill('2')
  // Enter in the field confirms the whole dialog, which then stores the part.
  await page.getByLabel('结束时间（秒）').press('Enter')
  await expect(page.getByRole('dialog', { name: '录制语音' })).toBeHidden()

  const { Aufilename } = await itemOf(lesson)
  const file = Buffer.from(await (await fetch(server + Aufilename)).arrayBuffer())
  expect(Aufilename).toMatch(/\.wav$/)
  // One second of 16000 samples with 2 bytes each makes 32000 bytes, and the header adds 44. The
  // header has the sample rate at byte 24.
  expect([file.length, file.toString('latin1', 0, 4), file.readUInt32LE(24)]).toEqual([44 + 2 * 16000, 'RIFF', 16000])
  // What was heard last is the stored part, not the whole recording.
  expect(await page.evaluate(() => new URL(window.played.at(-1)!).pathname)).toBe(Aufilename)

  // The exact name, without （还没有）, shows that the page has a sound now.
  await page.getByRole('button', { name: '标题语音', exact: true }).click()
  await page.getByRole('dialog', { name: '语音合成' }).getByRole('button', { name: '删除' }).click()
  await page.getByRole('dialog', { name: '警告' }).getByRole('button', { name: '确定' }).click()
  await page.getByRole('button', { name: '标题语音（还没有）' }).click()
  // Nobody leaves without a sound unasked.
  await page.getByRole('dialog', { name: '语音合成' }).getByRole('button', { name: '确定' }).click()
  await page.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '合成' }).click()
  await expect(page.getByRole('dialog', { name: '语音合成' }).getByRole('button', { name: '停止' })).toBeVisible()
})

test('a press during the countdown records at once, and a countdown that was left begins anew', async ({
  page,
  signIn,
  lesson,
}) => {
  const recorder = page.getByRole('dialog', { name: '录制语音' })
  const counting = recorder.getByText('秒后开始说')
  await page.addInitScript(() => {
    const { getUserMedia } = MediaDevices.prototype
    MediaDevices.prototype.getUserMedia = async function (constraints) {
      // The stream is kept so that the test can stop its tracks, as if the microphone were lost.
      return (window.microphone = await getUserMedia.call(this, constraints))
    }
  })
  await signIn('author', `/#/itemmgmt?lid=${lesson.lid}`)
  await openSound(page, '小草')
  await click(page, '录制')
  // Each way of leaving the countdown has to lead back to 开始录音. Of the three, only Escape closes
  // the recorder, so after it 录制 is pressed again.
  for (const leave of ['先不录', 'Escape', 'unplugged']) {
    await click(page, '开始录音')
    await expect(counting).toBeVisible()
    if (leave === '先不录') await click(page, leave)
    else if (leave === 'unplugged') await page.evaluate(() => window.microphone.getTracks().forEach((track) => track.stop()))
    else {
      await page.keyboard.press(leave)
      await expect(recorder).toBeHidden()
      await click(page, '录制')
    }
    await expect(recorder.getByRole('status')).toHaveText('开始录音')
  }
  // This message belongs to the lost microphone, so that has to stay the last round of the loop.
  await expect(page.getByText('录音启动失败')).toBeVisible()

  // The second click may fall into the countdown and start the recording at once, or have no
  // effect, so either state will do.
  await recorder.getByRole('button', { name: '开始录音' }).dblclick()
  await expect(counting.or(recorder.getByText('录音时长'))).toBeVisible()
  await click(page, '先不录')
  await click(page, '开始录音')
  // A countdown that went on from the one just left would show less than 3.
  await expect(recorder.getByText('3 秒后开始说')).toBeVisible()
  await click(page, '准备……')
  // The time still begins with 0, so the press has cut the countdown short.
  await expect(recorder.getByText('录音时长：0.')).toBeVisible()
  await click(page, '停止录音')
  await expect(page.getByLabel('结束时间（秒）')).toBeVisible()
})

test('a recording is asked for before it is lost, and 确定 waits for its end', async ({ page, signIn, lesson, itemOf }) => {
  const recorder = page.getByRole('dialog', { name: '录制语音' })
  const question = page.getByRole('dialog', { name: '提示' })
  // The address of the stored sound. A new recording changes it, so comparing addresses shows
  // whether anything was saved.
  const file = async () => (await itemOf(lesson)).Aufilename
  const record = async () => {
    await click(page, '录制')
    await click(page, '开始录音')
    // Waiting for the first full second makes sure that there is something to lose.
    await expect(page.getByText('录音时长：1.')).toBeVisible()
  }
  await signIn('author', `/#/itemmgmt?lid=${lesson.lid}`)
  // Goes to the list of lessons and back, so that the browser has a page to go forward to further
  // down.
  await page.locator('footer').getByRole('button', { name: '返回' }).click()
  await expect(page).toHaveURL(/lessonmgmt/)
  await page.goBack()
  await openSound(page, '小草')
  await record()
  // Both clicks happen in one go, so 确定 comes before the recorder can have delivered its data.
  // Separate Playwright clicks would leave time in between.
  await page.evaluate(() => {
    // Takes the last button of that name in the document, since the speech dialog beneath the
    // recorder has a 确定 as well.
    const button = (name: string) =>
      [...document.querySelectorAll('button')].findLast(({ ariaLabel, innerText }) => (ariaLabel ?? innerText.trim()) === name)!
    button('停止录音').click()
    button('确定').click()
  })
  // The recorder has to close only after the sound is stored, because the file is read right
  // afterwards.
  await expect(recorder).toBeHidden()
  const first = await file()
  expect(first).toMatch(/\.wav$/)
  await page.getByRole('button', { name: '标题语音', exact: true }).click()

  // The sound that is there comes back when a new recording is cancelled during the countdown.
  await click(page, '录制')
  await click(page, '重新录音')
  await click(page, '先不录')
  await expect(page.getByLabel('结束时间（秒）')).toBeVisible()
  // Nothing new was recorded, so Escape closes the recorder without a question.
  await page.keyboard.press('Escape')
  await expect(recorder).toBeHidden()

  await click(page, '录制')
  await click(page, '重新录音')
  await expect(page.getByText('录音时长：1.')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(question).toContainText('录音还没有保存')
  // Escape on the question means to stay, and the recording goes on.
  await page.keyboard.press('Escape')
  await expect(question).toBeHidden()
  // The browser's own buttons ask too.
  await page.goForward()
  await expect(question).toContainText('录音还没有保存')
  await page.keyboard.press('Escape')
  await expect(question).toBeHidden()
  // That this button is still there shows that neither question ended the recording.
  await click(page, '停止录音')
  await expect(page.getByLabel('结束时间（秒）')).toBeVisible()
  await recorder.getByRole('button', { name: '取消' }).click()
  await question.getByRole('button', { name: '不保存' }).click()
  await expect(recorder).toBeHidden()
  // Declining to save leaves the earlier file in place.
  expect(await file()).toBe(first)

  await click(page, '录制')
  await click(page, '重新录音')
  await expect(page.getByText('录音时长：1.')).toBeVisible()
  await page.keyboard.press('Escape')
  // Chosen while the recording is still running, so it has to be ended and stored first. The name
  // is exact because 不保存 contains 保存 too.
  await question.getByRole('button', { name: '保存', exact: true }).click()
  await expect(recorder).toBeHidden()
  expect(await file()).not.toBe(first)
})

test('a part that is cut out of a song stays an MP3, since its WAV file would be many times as large', async ({
  page,
  server,
  signIn,
  post,
  lesson,
  itemOf,
}) => {
  // Thirty seconds of a tone at 32 kbit/s.
  const mp3 = await ffmpeg('-f', 'lavfi', '-i', 'sine=d=30:r=44100', '-b:a', '32k', '-f', 'mp3', '-')
  const { Auid } = await itemOf(lesson)
  await post('author', 'au/uploadaudio', { form: { id: Auid, file: new File([new Uint8Array(mp3)], '歌.mp3') } })
  await signIn('author', `/#/itemmgmt?lid=${lesson.lid}`)
  await openSound(page, '小草')
  await click(page, '录制')
  // The end is left alone, so the part runs from 1 to 30 and lasts 29 seconds.
  await page.getByLabel('开始时间（秒）').fill('1')
  await page.getByLabel('开始时间（秒）').press('Enter')
  await expect(page.getByText('上传音频成功！')).toBeVisible()
  const file = Buffer.from(await (await fetch(server + (await itemOf(lesson)).Aufilename)).arrayBuffer())
  // The part is expected at 64 kbit/s, twice the rate of the source. 29 seconds of it are about
  // 232000 bytes: 8 × 232000 / 64 / 1000 = 29.
  const kbits = 64
  expect((8 * file.length) / kbits / 1000).toBeCloseTo(29, 0)
})

test('a lesson file refuses a sound that browsers cannot play', async ({ page, signIn }) => {
  // Speex in an Ogg container: the ending .ogg says nothing about the codec, so the sound itself
  // has to be examined.
  const speex = await ffmpeg('-f', 'lavfi', '-i', 'sine=d=0.3:r=16000', '-c:a', 'libspeex', '-f', 'ogg', '-')
  const lesson = { Type: lessonTypes.pages, Title: '春天', itemvs: [lessonPage({ Title: '小草' })] }
  await signIn('author', '/#/offlinefile')
  await choose(page, '打开', { name: '春天.vorn', mimeType: '', buffer: Buffer.from(JSON.stringify([lesson])) })
  await page.getByRole('link', { name: '设计' }).click()
  await click(page, '编辑页面')
  await page.getByRole('button', { name: '标题语音（还没有）' }).click()
  await choose(page, '上传', { name: '录音.ogg', mimeType: '', buffer: speex })
  await expect(page.getByText('浏览器不能播放这种编码的文件')).toBeVisible()
  // The refused sound must not have been put into the page either.
  await expect(page.getByText('还没有声音')).toBeVisible()
})

test('of many titles those that fail are named with the reason, and one tap speaks them again', async ({
  page,
  post,
  signIn,
  lesson,
  itemOf,
}) => {
  // One character more than the 2000 that a synthesis takes, so this page fails while the other
  // succeeds.
  await post('author', 'lesson/updateitem', { body: { title: '啊'.repeat(2001) }, query: { id0: lesson.ids[1]! } })
  await signIn('administrator', `/#/itemmgmt?lid=${lesson.lid}`)
  for (const id of lesson.ids.toReversed()) await tick(page, id)
  await click(page, '批量')
  await page.getByRole('menuitem', { name: '批量合成语音' }).click()
  await click(page, '批量合成语音')
  await page.getByRole('alert').click()
  await expect(page.getByRole('dialog', { name: '合成语音' })).toContainText(/《春天》.*啊 ?合成语音失败！一次最多合成2000个字！/)
  // The failure of one page does not keep the other from getting its sound.
  expect((await itemOf(lesson)).Aufilename).toMatch(/\.(mp3|wav)$/)

  // What fails is spoken by the next tap, once it is shorter. On a phone, too, the notice leaves the commands beside it in place.
  await page.setViewportSize({ width: 390, height: 760 })
  await page.keyboard.press('Escape')
  const notice = page.getByRole('alert')
  // Only the failed page is counted, although two were ticked.
  await expect(notice).toHaveText('《春天》1 行没有声音')
  const commands = page.locator('.toolbar .tool')
  const besideNotice = await commands.allInnerTexts()
  // Changed on the server while the screen stays open, so 继续合成 has to work with the title as it is
  // now.
  await post('author', 'lesson/updateitem', { body: { title: '花儿' }, query: { id0: lesson.ids[1]! } })
  await notice.click()
  await page.getByRole('dialog', { name: '合成语音' }).getByRole('button', { name: '继续合成' }).click()
  // The page that already has its sound is not spoken again.
  await expect(page.getByText('合成语音成功！共 1 个')).toBeVisible()
  await expect(notice).toBeHidden()
  expect(await commands.allInnerTexts()).toEqual(besideNotice)
})

test('a recording is replaced only after a question', async ({ page, post, signIn, lesson, itemOf }) => {
  const { Auid } = await itemOf(lesson)
  // `sound` returns a data URL, and what follows the comma is the WAV file in base64.
  const recording = Buffer.from(sound(1).split(',')[1]!, 'base64')
  await post('author', 'au/uploadaudio', { form: { id: Auid, file: new File([recording], '录音.wav') } })
  const file = async () => (await itemOf(lesson)).Aufilename
  await signIn('administrator', `/#/itemmgmt?lid=${lesson.lid}`)
  for (const id of lesson.ids) await tick(page, id)
  await click(page, '批量')
  await page.getByRole('menuitem', { name: '批量合成语音' }).click()
  await click(page, '批量合成语音')
  // Keeps the recording and speaks just the other page, hence the 1 in the message below.
  await click(page, '不换这 1 个')
  await expect(page.getByText('合成语音成功！共 1 个')).toBeVisible()
  expect(await file()).toMatch(/wav$/)

  await openSound(page, '小草')
  const speech = page.getByRole('dialog', { name: '语音合成' })
  const speak = speech.getByRole('button', { name: '合成', exact: true })
  // All three ways would replace the recording, so each has to ask, and cancelling must leave the
  // file as it is.
  for (const way of ['合成', '上传', '复制']) {
    await speech.getByRole('button', { name: way, exact: true }).click()
    await page.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '取消' }).click()
  }
  expect(await file()).toMatch(/wav$/)
  await speak.click()
  await click(page, '换成合成的')
  // The recording is a WAV and the synthesised sound an MP3 here, so the ending tells which of
  // them is stored.
  await expect.poll(file).toMatch(/mp3$/)

  // The machine's own sound is replaced at once, and a reading that was corrected for it stays.
  await speech.getByRole('textbox', { name: '文字' }).fill('晓草')
  await speak.click()
  await expect.poll(async () => (await itemOf(lesson)).Autxt).toBe('晓草')
  await speech.getByRole('button', { name: '取消' }).click()
  await page.getByRole('button', { name: '标题语音', exact: true }).click()
  // The corrected text was stored with its sound, so cancelling the dialog does not bring back the
  // title 小草.
  await expect(speech.getByRole('textbox', { name: '文字' })).toHaveValue('晓草')

  // 确定 stores what was changed on the other tab too.
  await speech.getByRole('tab', { name: '指读' }).click()
  await speech.getByRole('spinbutton', { name: '指示速度' }).fill('30')
  await speech.getByRole('button', { name: '关闭此对话框' }).click()
  const leaving = page.getByRole('dialog', { name: '提示' })
  await expect(leaving).toContainText('还没有保存')
  // Closing the question means to stay, with the change on the other tab still unsaved.
  await leaving.getByRole('button', { name: '关闭此对话框' }).click()
  await speech.getByRole('tab', { name: '语音' }).click()
  await speech.getByRole('button', { name: '确定' }).click()
  await expect(speech).toBeHidden()
  expect((await itemOf(lesson)).Pointspeed).toBe(30)
})

test('sounds of the library are uploaded, heard, named and removed', async ({ page, signIn, lesson }) => {
  // The lesson is not used otherwise, but its fixture installs the wrapper that `lastPlayed`
  // depends on.
  expect(lesson.lid).toBeGreaterThan(0)
  await signIn('administrator', '/#/homeadmin')
  await page.getByText('语音管理').click()
  await expect(page.getByRole('heading', { name: '语音管理：公共音乐' })).toBeVisible()
  await click(page, '上传')
  const chooser = page.waitForEvent('filechooser')
  await click(page, '选取文件')
  const buffer = Buffer.from(sound(0.5).split(',')[1]!, 'base64')
  await (await chooser).setFiles(['儿歌', '鸟叫'].map((name) => ({ name: `${name}.wav`, mimeType: 'audio/wav', buffer })))
  await page.getByRole('dialog').getByRole('button', { name: '上传' }).click()
  const row = page.getByRole('row', { name: '儿歌' })
  await row.getByRole('button', { name: '播放' }).click()
  // `toString` decodes the bytes as UTF-8, just as `lastPlayed` does, so the two can be compared.
  expect(await lastPlayed(page, 1)).toBe(buffer.toString())
  await row.getByRole('button', { name: '编辑' }).click()
  await page.getByLabel('名称').fill('童谣')
  await click(page, '确定')
  await page.getByRole('row', { name: '童谣' }).getByRole('button', { name: '删除' }).click()
  await click(page, '确定')
  await expect(page.getByRole('row', { name: '童谣' })).toBeHidden()
  await expect(page.getByRole('row', { name: '鸟叫' })).toBeVisible()
})

test('a folder of the library is made, renamed and deleted', async ({ page, signIn }) => {
  await signIn('administrator', '/#/aumgmt')
  const shows = (title: string) => expect(page.getByRole('heading', { name: title, exact: true })).toBeVisible()
  await shows('语音管理：公共音乐')
  await click(page, '新建目录')
  await page.getByLabel('名称').fill('儿歌')
  await click(page, '确定')
  // Found by its mark as the current folder and not by its name, so it still matches after the
  // renaming.
  const folder = page.locator('.el-tree-node.is-current')
  await page.locator('.el-tree').getByText('儿歌').click()
  await shows('语音管理：儿歌')
  await folder.hover()
  await folder.getByTitle('编辑').click()
  await page.getByLabel('名称').fill('童谣')
  await click(page, '确定')
  await shows('语音管理：童谣')
  await folder.hover()
  await folder.getByTitle('删除').click()
  await click(page, '确定')
  // With the chosen folder gone, the heading names none.
  await shows('语音管理')
})
