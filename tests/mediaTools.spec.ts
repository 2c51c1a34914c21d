/*
 * Runs the tools for pictures, videos, sounds and voices with small media made on the spot, so
 * sizes, lengths and colours are known beforehand. Tests of the library start with
 * `openInLibrary`, which stores a file titled 样本 and opens it, and then read the record back with
 * `stored`. Edits there end with a confirmation that replaces the file, and the closed dialog or a
 * message tells that the record may be read. The tools for guests keep their results in the page,
 * so those are checked as downloads.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { writeWav } from '../client/audio/wav'
import { pictureFolders } from '../records/folders'
import { displays } from '../records/item0'
import type { Picture } from '../records/media'
import { ffmpeg } from '../server/media/ffmpeg'
import { sampleVideo } from '../server/testing/sampleVideo'
import { expectAccessible } from './accessibility'
import { choose, click, plainPng, tick, tile } from './actions'
import { createLesson, element, lessonPage } from './reader/lessons'
import { expect, test as base } from './start'

const tid = pictureFolders.selectpictreeID
/**
 * Twice as wide as high, so a target size that loses the proportion is noticed.
 */
const white = () => plainPng(1000, 500, 'white')
const picked = (name: string, buffer: Buffer) => ({ name, mimeType: '', buffer })
/**
 * A new `Float32Array` holds zeros, which is silence. Its length is rate times seconds, so one
 * second at 16000 has 16,000 samples in each channel.
 */
const silence = (name: string, rate: number, channels: number, seconds = 1) =>
  picked(
    name,
    Buffer.from(writeWav({ rate, channels: Array.from({ length: channels }, () => new Float32Array(rate * seconds)) })),
  )
/**
 * An exact name keeps a dialog apart from one whose title merely contains it.
 */
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })

/**
 * The wait begins before the click, because a quick download could otherwise start unheard.
 */
async function downloaded(page: Page, command: string) {
  const download = page.waitForEvent('download')
  await click(page, command)
  return readFileSync(await (await download).path())
}

/** `openInLibrary` uploads a file and opens its dialog; `stored` reads its record. */
const test = base.extend<{ openInLibrary(content: Buffer): Promise<void>; stored(): Promise<Picture> }>({
  // Asks the server at each call, so a call after an edit sees the new file name and size. It
  // takes the first record titled 样本.
  stored: ({ post }, use) =>
    use(async () => (await post('administrator', 'pic/getpictures', { form: { tid, title: '样本' } }))[0]),
  // The file is uploaded before the page is opened, so the folder's first listing already contains
  // it.
  openInLibrary: ({ page, post, signIn }, use) =>
    use(async (content) => {
      await post('administrator', 'pic/uploadpictures', { form: { tid, file: new File([new Uint8Array(content)], '样本') } })
      await signIn('administrator', '/#/picmgmt')
      await page.locator('.el-tree').getByText('公共图库').click()
      await tile(page, '样本').click()
    }),
})

// The picture of 1000 by 500 is offered at a height of 400. A typed width of 640 gives 300 rather
// than 320, and 600 by 300 is what gets stored.
test('a picture is compressed to the proposed size, and its tile follows', async ({ page, openInLibrary, stored }) => {
  await openInLibrary(await white())
  await click(page, '压缩')
  const [width, height] = [page.getByLabel('目标宽度（px）'), page.getByLabel('目标高度（px）')]
  await expect(height).toHaveValue('400')
  await width.fill('640')
  // The height is checked once the width field has lost the focus, as when a user moves on.
  await width.blur()
  await expect(height).toHaveValue('300')
  await expectAccessible(page)
  await click(page, '开始压缩')
  await click(page, '确定替换')
  await expect(dialog(page, '编辑图片')).toBeHidden()
  const { Width, Filename_0 } = await stored()
  expect(Width).toBe(600)
  // The tile must point to the file now stored, not to the one from before the compression.
  await expect(page.getByRole('button', { name: '样本' }).locator('img')).toHaveAttribute('src', Filename_0)
})

// The picture in the lesson shrinks from 1000 to 800 pixels, the size proposed for 2:1, without a
// reload of the page.
test('the lesson shows a compressed picture at once', async ({ page, post, signIn }) => {
  const Picfilecontent = `data:image/png;base64,${(await white()).toString('base64')}`
  const elements = [element({ Title: '雪', Txtpic: displays.picture, Picfilecontent })]
  const lid = await createLesson(post, { itemvs: [lessonPage({ elements })] })
  await signIn('author', `/#/itemdesign?lid=${lid}`)
  const shown = page.locator('.design-page img')
  await expect(shown).toHaveJSProperty('naturalWidth', 1000)
  // The double click waits until the loading sign is gone, even though the picture is already
  // there.
  await expect(page.getByLabel('请稍候')).toBeHidden()
  await shown.dblclick()
  await page.getByRole('tab', { name: '图片', exact: true }).click()
  for (const command of ['图片', '压缩', '开始压缩', '确定替换']) await click(page, command)
  await expect(shown).toHaveJSProperty('naturalWidth', 800)
})

// Places a picture at double scale, checks where it is on the screen, and then looks for it in the
// pixels of the stored video. The sample video measures 90 by 160.
test('a picture lands on a video where it was shown, whatever the scale', async ({ page, openInLibrary, stored, server }) => {
  await openInLibrary(await sampleVideo())
  await expect(page.getByRole('button', { name: '压缩' })).toBeVisible()
  await dialog(page, '编辑图片').getByRole('button', { name: '编辑', exact: true }).click()
  // Starting at 1 with the full width of 90 would reach column 91 of 90, so the cut is refused.
  await page.getByLabel('目标起点横坐标').fill('1')
  await click(page, '保留目标时间内视频')
  await expect(page.getByText('裁剪尺寸不能超出视频尺寸！')).toBeVisible()

  await page.getByRole('tab', { name: '位置' }).click()
  await click(page, '嵌入系统图片')
  const chooser = dialog(page, '选择图片')
  // The library's 样本 is the video itself, hence no picture. The refusal must leave the chooser
  // usable.
  await chooser.getByRole('button', { name: '样本' }).click()
  await expect(page.getByText('请选择图片格式文件！')).toBeVisible()
  await expect(chooser.getByRole('button', { name: '样本' })).toBeEnabled()
  await page.keyboard.press('Escape')
  await choose(page, '嵌入本地图片', picked('白.png', await white()))
  const overlay = page.getByAltText('嵌入的图片')
  const scale = page.getByRole('slider', { name: '缩放比例' })
  // The picture is dragged at scale 1 and measured at scale 2, so its place has to be kept in
  // pixels of the video, not of the screen.
  await scale.fill('1')
  await overlay.hover()
  await page.mouse.down()
  await page.mouse.move(1200, 780)
  await page.mouse.up()
  await scale.fill('2')
  const [shown, frame] = [(await overlay.boundingBox())!, (await page.locator('.video-stage video').boundingBox())!]
  // At scale 2 these are 45, 80 and 45 in the video: the picture begins in column 45 and row 80
  // and ends at the right edge, 45 + 45 = 90.
  expect([shown.x - frame.x, shown.y - frame.y, shown.width]).toEqual([90, 160, 90])
  await click(page, '确定嵌入')
  await click(page, '确定替换')
  await expect(page.getByText('图片添加成功！')).toBeVisible()

  // ffmpeg reads the stored file from the running server, so the protocols for that are named.
  const source = ['-protocol_whitelist', 'http,tcp', '-i', server + (await stored()).Filename]
  // One frame as raw grey values, a byte for each pixel, is written to the output and needs no
  // decoder here.
  const pixels = await ffmpeg(...source, '-frames:v', '1', '-pix_fmt', 'gray', '-f', 'rawvideo', '-')
  // Rows are 90 bytes long and follow without a gap, so the point (50, 85) is byte 90 * 85 + 50 =
  // 7700.
  const isWhite = (x: number, y: number) => pixels[90 * y + x]! > 200
  // The picture covers columns from 45 and rows from 80. The first point lies inside, the second
  // left of it and the third above it.
  expect([isWhite(50, 85), isWhite(40, 85), isWhite(50, 75)]).toEqual([true, false, false])
})

// A picture placed earlier must not pass its own size on to the cut, whether it was cancelled or
// simply left there.
test('a video keeps its whole frame when it is shortened after a picture was placed, and asks before one of the library is inserted', async ({
  page,
  openInLibrary,
  stored,
}) => {
  await openInLibrary(await sampleVideo())
  const openEditor = () => dialog(page, '编辑图片').getByRole('button', { name: '编辑', exact: true }).click()
  await openEditor()
  const shorten = async () => {
    await page.getByRole('tab', { name: '视频信息' }).click()
    await click(page, '保留目标时间内视频')
  }
  await page.getByRole('tab', { name: '位置' }).click()
  await choose(page, '嵌入本地图片', picked('白.png', await white()))
  await click(page, '取消嵌入')
  await page.getByRole('tab', { name: '视频信息' }).click()
  await expect(page.getByLabel('目标宽度（px）')).toHaveValue('90')

  // Nor does a picture count that was placed and left there.
  await page.getByRole('tab', { name: '位置' }).click()
  // This time the picture is neither confirmed nor cancelled before the cut.
  await choose(page, '嵌入本地图片', picked('白.png', await white()))
  await shorten()
  await click(page, '确定替换')
  await expect(dialog(page, '编辑图片')).toBeHidden()
  // The file name is set aside to be compared at the end; the rest is the frame, which must still
  // be 90 by 160.
  const { Filename, ...frame } = await stored()
  expect(frame).toMatchObject({ Width: 90, Height: 160 })

  await page.getByRole('button', { name: '样本' }).click()
  await openEditor()
  await click(page, '嵌入系统视频')
  await dialog(page, '选择图片').getByRole('button', { name: '样本' }).click()
  // The video is chosen for insertion into itself, and the question is declined. The unchanged
  // file name below shows that nothing was replaced.
  await dialog(page, '提示').getByRole('button', { name: '取消' }).click()
  expect((await stored()).Filename).toBe(Filename)
})

/** Records a canvas that is red, lime and blue for a second each, in parts, so that the file has no length. */
const recordVideo = (page: Page) =>
  page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 160, height: 90 })
    const context = canvas.getContext('2d')!
    const recorder = new MediaRecorder(canvas.captureStream(20), { mimeType: 'video/webm;codecs=vp8' })
    const parts: Blob[] = []
    recorder.addEventListener('dataavailable', ({ data }) => parts.push(data))
    // A part is handed over about every 500 milliseconds, not the whole at the end.
    recorder.start(500)
    const start = performance.now()
    const colours = ['red', 'lime', 'blue']
    // The time is measured anew after each pause, and the loop ends at 3 seconds, so the index
    // stays at 0, 1 or 2. At 2.4 seconds it is 2, blue.
    for (let seconds = 0; seconds < colours.length; seconds = (performance.now() - start) / 1000) {
      context.fillStyle = colours[Math.floor(seconds)]!
      // A canvas stream takes a new frame when the canvas is painted, so it is painted again every
      // 50 milliseconds even while the colour stays.
      context.fillRect(0, 0, canvas.width, canvas.height)
      await new Promise((resolve) => setTimeout(resolve, 50))
    }
    // The listener is added before `stop()`. The recorder delivers its last part before the `stop`
    // event, so after the wait `parts` is complete.
    const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve))
    recorder.stop()
    await stopped
    // A plain array of numbers can be passed from the page to the test, where `Buffer.from` turns
    // it back into bytes.
    return [...new Uint8Array(await new Blob(parts).arrayBuffer())]
  })

// The length goes from 3 seconds to 2 by the cut and back to 3 by the insertion, so each step
// depends on the one before.
test('a video recorded in the browser is cut, gives a frame, and one second of it is inserted', async ({
  page,
  openInLibrary,
  stored,
  post,
}) => {
  await page.goto('/nothing')
  const recording = Buffer.from(await recordVideo(page))
  await openInLibrary(recording)
  // The length is asked for by the id of the current record, at each call anew.
  const seconds = async () => (await post('administrator', 'pic/getpicinfo', { query: { id: (await stored()).ID } })).Videolength
  const details = dialog(page, '编辑图片')
  // Confirming a replacement closes the dialog, so each edit starts again from the tile.
  const openEditor = async () => {
    await page.getByRole('button', { name: '样本' }).click()
    await details.getByRole('button', { name: '编辑', exact: true }).click()
  }
  // Precision 0 allows a difference below half a second, since a live recording doesn't stop on
  // the dot. The 0.5 used further down allows about 0.16.
  expect(await seconds()).toBeCloseTo(3, 0)

  await details.getByRole('button', { name: '压缩' }).click()
  await page.getByText('图像格式缩略图').click()
  await page.getByLabel('缩略图截取帧').fill('10')
  await page.getByRole('combobox', { name: '目标图片格式' }).selectOption('png')
  await click(page, '开始压缩')
  await click(page, '确定替换')
  await expect(details).toBeHidden()
  // Only the thumbnail was asked for as PNG, and `Filename_0` is where its new ending shows.
  expect((await stored()).Filename_0).toMatch(/\.png$/)

  await openEditor()
  await page.getByLabel('目标结束时间（秒）').first().fill('2')
  await click(page, '保留目标时间内视频')
  await click(page, '确定替换')
  await expect(details).toBeHidden()
  expect(await seconds()).toBeCloseTo(2, 0.5)

  await openEditor()
  await page.getByLabel('目标开始时间（秒）').first().fill('1')
  // The range from 1 to 2 is one second long, so only the first second of the three-second
  // recording goes in. It is added to the 2 seconds there, which gives 3.
  await page.getByLabel('目标结束时间（秒）').first().fill('2')
  await choose(page, '嵌入本地视频', picked('录屏.webm', recording))
  await click(page, '确定替换')
  await expect(page.getByText('只嵌入了它的前 1 秒')).toBeVisible()
  expect(await seconds()).toBeCloseTo(3, 0.5)
})

// Ends in the error for the missing service, after the checks that need none.
test('keywords are checked and kept as a template; without a service nothing is drawn', async ({ page, openInLibrary }) => {
  await openInLibrary(await white())
  await click(page, '创建')
  const confirm = dialog(page, '生成图片').getByRole('button', { name: '确定' })
  const keywords = page.getByPlaceholder('输入关键词')
  await page.getByRole('combobox', { name: '分辨率' }).click()
  await page.getByRole('option', { name: '横图' }).click()
  // Fifty-one keywords, each followed by a space, are refused on confirming.
  await keywords.fill('猫 '.repeat(51))
  await confirm.click()
  await expect(page.getByText('关键词太多了，请去掉一些！')).toBeVisible()

  await keywords.fill('小猫 钓鱼')
  await click(page, '保存为模板')
  await page.getByLabel('模板标题').fill('小猫')
  await page.keyboard.press('Enter')
  await expect(dialog(page, '保存模板')).toBeHidden()
  // The field is emptied first, so the text found later can only come from the template.
  await keywords.clear()
  await page.getByRole('combobox', { name: '自定义模板' }).click()
  await page.getByRole('option', { name: '小猫' }).click()
  await page.getByRole('slider', { name: '参考图影响因子' }).fill('3')
  await choose(page, '参考图', picked('白.png', await white()))
  // The confirmation waits until the reference picture is shown, because the error expected at the
  // end is the one for drawing with a reference.
  await expect(page.locator('.picture-create .tile img')).toBeVisible()
  await expect(keywords).toHaveValue('小猫 钓鱼')
  await confirm.click()
  await click(page, '确定替换')
  await expect(page.getByText('创建图片失败！没有设置参考图绘画服务，请联系管理员！')).toBeVisible()
})

// Nobody signs in here. Sounds of different rates and channels are joined, cut and downloaded, and
// the exact file lengths show the format of the result.
test('a guest joins and cuts sounds; a file that is no sound is dropped and named', async ({ page }) => {
  await page.goto('/#/audiocut')
  await expectAccessible(page)
  await choose(page, '选择文件', silence('立体声.wav', 44100, 2))
  await choose(page, '添加文件', picked('坏.mp3', Buffer.from('hello')))
  await expect(page.getByText('无法读取 坏.mp3')).toBeVisible()
  await choose(page, '添加文件', silence('单声道.wav', 16000, 1))
  // One second each from the first and the third file; the unreadable one adds nothing.
  await expect(page.getByLabel('结束时间')).toHaveValue('2')
  // A header of 44 bytes and 2 seconds * 16,000 samples * 2 bytes in one channel, so the stereo
  // file was brought to mono at 16,000 as well.
  expect(await downloaded(page, '下载合成后的音频')).toHaveLength(64_044)

  // Start and end are both 2, an empty range, which is refused with the focus on the field to
  // correct.
  await page.getByLabel('开始时间').fill('2')
  await click(page, '裁剪音频')
  await expect(page.getByRole('alert').filter({ hasText: '请选择有效的时间范围！' })).toBeVisible()
  await expect(page.locator('[aria-invalid=true]:focus')).toHaveValue('2')
  await page.getByLabel('开始时间').fill('1.5')
  await click(page, '裁剪音频')
  // From 1.5 to 2 is half a second: 0.5 * 32,000 + 44 = 16,044 bytes.
  expect(await downloaded(page, '下载裁剪后的音频')).toHaveLength(16_044)

  // A long sound is decoded in pieces.
  await choose(page, '添加文件', silence('长.wav', 8000, 1, 130))
  // 2 + 130 seconds: the cut before left the joined sound at its full length.
  await expect(page.getByLabel('结束时间')).toHaveValue('132')

  // The player of a phone or a tool for joining doesn't mind that its parts differ.
  const part = (source: string) => ffmpeg('-f', 'lavfi', '-i', source, '-f', 'mp3', '-')
  // The three parts have different sample rates, so a length worked out from the first one's rate
  // alone would be wrong.
  const parts = await Promise.all(['sine=d=2:r=44100', 'sine=d=3:r=22050', 'sine=d=2:r=48000'].map(part))
  await choose(page, '选择文件', picked('拼接.mp3', Buffer.concat(parts)))
  // 2 + 3 + 2 seconds, and a little more, because MP3 pads its parts. Choosing a file anew also
  // replaces the 132 seconds from before.
  await expect(page.getByLabel('结束时间')).toHaveValue(/^7\.[01]/)
})

test('a video becomes a GIF that looks like it', async ({ page }) => {
  await page.goto('/#/video2gif')
  await choose(page, '选择视频文件', picked('手机.mp4', await sampleVideo()))
  await page.getByRole('spinbutton', { name: '捕获间隔' }).fill('1400')
  // A `readyState` of 4 means that the video can be played through; the capture starts only then.
  await expect(page.locator('.player video')).toHaveJSProperty('readyState', 4)
  await click(page, '开始转换')
  const gif = await downloaded(page, '下载GIF文件')
  // Four delays mean four frames, and `loop` 0 means that the GIF repeats without end.
  expect(await sharp(gif).metadata()).toMatchObject({ width: 90, height: 160, delay: [100, 100, 100, 100], loop: 0 })
  // Takes the first and the last of the four frames by themselves. Only the stronger of red and
  // green is compared, since a GIF's palette shifts colours slightly.
  const colours = await Promise.all([0, 3].map(async (page) => (await sharp(gif, { page }).stats()).dominant))
  expect(colours.map(({ r, g }) => (r > g ? 'red' : 'lime'))).toEqual(['red', 'lime'])
})

test('a GIF capture that keeps failing stops', async ({ page }) => {
  await page.goto('/#/video2gif')
  await choose(page, '选择视频文件', picked('手机.mp4', await sampleVideo()))
  const video = page.locator('.player video')
  await expect(video).toHaveJSProperty('readyState', 4)
  // A property on the element itself hides the browser's own `error`. It stays in place, so each
  // further attempt fails too and the capture has to give up.
  await video.evaluate((player) => Object.defineProperty(player, 'error', { value: { message: '解码失败' } }))
  await click(page, '开始转换')
  await expect(page.getByText('捕获视频帧时出错：解码失败')).toBeVisible()
  // The button can be used again, so the page isn't left in its working state.
  await expect(page.getByRole('button', { name: '开始转换' })).toBeEnabled()
})

test('a teacher keeps samples for a voice, which is trained only once it is paid for', async ({ page, signIn, post }) => {
  await signIn('author', '/#/timbremgmt')
  await click(page, '新建')
  await dialog(page, '新建音色').getByLabel('标题').fill('我的声音')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('button', { name: '付费' })).toBeVisible()
  await expectAccessible(page)

  await click(page, '训练')
  const training = dialog(page, '音色训练')
  await choose(page, '上传', silence('早上好.wav', 16000, 1))
  // A sample may be uploaded without payment; it is the training that is refused.
  await training.getByRole('button', { name: '训练', exact: true }).click()
  await expect(page.getByText('请先付费！')).toBeVisible()

  const [{ ID: timbreid }] = await post('author', 'timbre/gettimbres')
  const samples = () => post('author', 'au/getaudios', { body: { timbreid } })
  const [first] = await samples()
  // With a sample ticked, the upload asks for confirmation and then replaces that sample's file
  // instead of adding one.
  await tick(page, first.ID)
  await click(page, '上传')
  await choose(page, '确认', silence('晚上好.wav', 8000, 1))
  // The upload runs on after the file is chosen, so the record is read again until its file name
  // differs.
  await expect.poll(async () => (await samples())[0].Filename).not.toBe(first.Filename)
  await training.getByRole('button', { name: '编辑' }).first().click()
  await page.getByLabel('语音内容').fill('晚上好')
  await click(page, '确定')
  // One entry with the first id: the replacement and the new text both went into the same record.
  await expect.poll(samples).toMatchObject([{ ID: first.ID, Txt: '晚上好' }])
})
