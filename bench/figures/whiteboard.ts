/*
 * Uploads a generated photograph, opens it on the whiteboard from the picture list, draws and runs
 * commands on it, and saves it. Long tasks are observed only after the opening, which has a figure
 * of its own. At the end the stored picture is fetched again to compare its number of pixels with
 * that of the upload.
 */
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { pictureFolders } from '../../records/folders'
import { callApi } from '../../server/testing/callApi'
import type { Figure, Fixture } from '../main'
import { observeLongTasks } from '../pause'
import { signedInPage } from '../reading'

const size = { width: 4000, height: 3000 }
/** How long a user looks at the picture's dialog before he clicks, in milliseconds. */
const readingTime = 1000

/** Returns the milliseconds from a click on 编辑 until the frame that shows the picture on the whiteboard. */
const timeOpening = (page: Page) =>
  page
    .getByRole('dialog')
    .getByRole('button', { name: '编辑', exact: true })
    .evaluate(async (button: HTMLElement) => {
      const start = performance.now()
      button.click()
      // A bitmap with a width isn't enough: its container must also have left the busy state.
      while (!document.querySelector<HTMLElement>('[aria-busy=false] .bitmap')?.offsetWidth)
        await new Promise(requestAnimationFrame)
      await new Promise((resolve) => setTimeout(resolve))
      return performance.now() - start
    })

/** Opening a photograph on the whiteboard, every kind of command on it, and saving it. */
export default async function whiteboard(fixture: Fixture): Promise<Figure[]> {
  const { address, administrator } = fixture
  // Noise gives the JPEG detail to decode; a flat colour would compress to very little.
  const noise = { type: 'gaussian', mean: 160, sigma: 8 } as const
  const photo = await sharp({ create: { ...size, channels: 3, background: '#888', noise } })
    .jpeg()
    .toBuffer()
  const form = { tid: pictureFolders.selectpictreeID, file: new File([new Uint8Array(photo)], '照片.jpg') }
  await callApi(address, administrator, 'pic/uploadpictures', { form })

  const page = await signedInPage(fixture)
  // Several buttons can share a name, and Playwright refuses to click an ambiguous match; `last`
  // takes the one latest in the document.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click()
  await page.goto(`${address}/#/picmgmt`)
  await page.getByRole('button', { name: '照片' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '编辑', exact: true }).hover()
  await page.waitForTimeout(readingTime)
  const opening = await timeOpening(page)

  const longestPause = await observeLongTasks(page)
  for (const tool of ['画笔', '矩形', '橡皮', '画笔', '填色', '吸管']) {
    await press(tool)
    // The box is measured again for each tool, so that a shift in the layout doesn't misplace the
    // stroke.
    const { x, y } = (await page.locator('.sheet-view').boundingBox())!
    await page.mouse.move(x + 100, y + 100)
    await page.mouse.down()
    // Eight steps send eight moves, which makes a drag instead of one jump.
    await page.mouse.move(x + 300, y + 200, { steps: 8 })
    await page.mouse.up()
  }
  await page.getByRole('tab', { name: '调整' }).click()
  for (const command of ['旋转图片', '上下翻转', '缩小找边', '背景尺寸']) await press(command)
  await page.getByRole('tab', { name: '写画' }).click()
  for (const command of ['撤销', '裁剪', '图片', '保存']) await press(command)
  // Saving goes on after the click. Without this wait, the pause would be read too early and the
  // picture could be fetched before it is stored.
  await page.getByText('上传图片成功！').waitFor()
  const pause = await longestPause()
  await page.close()

  const [stored] = await callApi(address, administrator, 'pic/getpictures', { form: { tid: form.tid, title: '照片' } })
  // Only the products are compared, so a quarter turn costs nothing: 3000 × 4000 is 12,000,000
  // pixels as well, which gives 0.
  const lost = size.width * size.height - stored.Width * stored.Height
  return [
    { label: 'the whiteboard opens on a picture of 4000 × 3000', value: opening, unit: 'ms', max: 300 },
    { label: 'longest pause of a command on it', value: pause, unit: 'ms', max: 100 },
    { label: 'pixels that it gained or lost when saved', value: Math.abs(lost), unit: 'pixels', max: 0 },
  ]
}
