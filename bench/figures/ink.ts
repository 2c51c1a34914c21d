/*
 * Measures the pen on a long page and the bitmaps that drawn pages leave in memory. Synthetic
 * pointer events write on the reader's canvas, and the same function later writes on a bare canvas
 * of equal size for comparison. In between, the written page is merged and turned, the next one is
 * filled, and all the others get a mark. The order matters, since each step starts on the page
 * where the last one ended.
 */
import type { Page } from '@playwright/test'
import { element, lessonPage } from '../../tests/reader/lessons'
import type { Figure, Fixture } from '../main'
import { observeLongTasks } from '../pause'
import { openLesson, takeUpPen } from '../reading'

const strokes = 3000
const frames = 180
const drawnPages = 100

/** Writes short strokes all over a canvas, then one long stroke with four coalesced samples a frame. */
const write = (page: Page, selector: string) =>
  page.locator(selector).evaluate(
    async (canvas: HTMLCanvasElement, { strokes, frames }) => {
      const { left, top } = canvas.getBoundingClientRect()
      const mouse = { bubbles: true, isPrimary: true, pointerType: 'mouse', buttons: 1 }
      for (let i = 0; i < strokes; i++) {
        // Fifty strokes make a row, 24 pixels apart, with 25 pixels between rows. Stroke 120 is in
        // column 20 of row 2, so it is placed at left + 500, top + 250.
        const [x, y] = [left + 20 + (i % 50) * 24, top + 200 + Math.floor(i / 50) * 25]
        for (let j = 0; j <= 9; j++) {
          // The button counts as held until the last of the ten events, which is the pointerup.
          const at = { ...mouse, buttons: Number(j < 9), clientX: x + 10 * Math.sin(j / 2), clientY: y + 10 * Math.cos(j / 2) }
          canvas.dispatchEvent(new PointerEvent(j === 0 ? 'pointerdown' : j === 9 ? 'pointerup' : 'pointermove', at))
        }
        // Gives the page a frame after every hundred strokes, so that it can draw in between.
        if (i % 100 === 0) await new Promise(requestAnimationFrame)
      }
      // Sample n lies on one of three rows above the short strokes.
      const samples = Array.from({ length: 4 * frames }, (_, n) => {
        // 720 samples fill two rows of 250 and part of a third. Odd rows run backwards, so the pen
        // never leaps across: samples 249 and 250 have the same x and differ only by 40 pixels in
        // height.
        const row = Math.floor(n / 250)
        return { ...mouse, clientX: left + 100 + 4 * (row % 2 ? 249 - (n % 250) : n % 250), clientY: top + 40 + 40 * row }
      })
      canvas.dispatchEvent(new PointerEvent('pointerdown', samples[0]))
      let [late, start] = [0, 0]
      for (let frame = 0; frame < frames; frame++) {
        await new Promise(requestAnimationFrame)
        // The first frames are checked and the others timed, since reading pixels is slow.
        if (frame === 20) start = performance.now()
        const batch = samples.slice(4 * frame, 4 * frame + 4)
        const coalescedEvents = batch.map((sample) => new PointerEvent('pointermove', sample))
        // The event itself stands at the last of its four samples, as a browser's own event would,
        // and carries all four as coalesced events.
        canvas.dispatchEvent(new PointerEvent('pointermove', { ...batch[3], coalescedEvents }))
        const { clientX, clientY } = batch[1]!
        // The pixel under the second sample is read straight after the dispatch. An alpha of 0
        // means that the handler has not drawn it yet, so its ink would miss this frame. Reading
        // by position relies on one canvas pixel per CSS pixel.
        if (frame < 20 && !canvas.getContext('2d')!.getImageData(clientX - left, clientY - top, 1, 1).data[3]) late++
      }
      // The clock starts in frame 20 and stops in frame 179, with 159 intervals between them,
      // hence 180 - 21.
      const frameTime = (performance.now() - start) / (frames - 21)
      canvas.dispatchEvent(new PointerEvent('pointerup', { ...samples.at(-1), buttons: 0 }))
      // The size goes back as well, so that the bare canvas can be made just as large.
      return { late, frameTime, width: canvas.width, height: canvas.height }
    },
    { strokes, frames },
  )

/** Returns the time of a frame on a canvas that only joins the points with lines. */
async function bareFrameTime({ browser }: Fixture, { width, height }: { width: number; height: number }) {
  const page = await browser.newPage()
  await page.setContent(`<canvas width="${width}" height="${height}"></canvas><script>
    const canvas = document.querySelector('canvas'), context = canvas.getContext('2d')
    let last
    canvas.onpointerdown = (event) => (last = event)
    canvas.onpointermove = (event) => {
      context.beginPath()
      context.moveTo(last.clientX, last.clientY)
      for (last of [...event.getCoalescedEvents(), event]) context.lineTo(last.clientX, last.clientY)
      context.stroke()
    }</script>`)
  // The bare canvas gets the short strokes and the long one too; only its frame time is used.
  const { frameTime } = await write(page, 'canvas')
  await page.close()
  return frameTime
}

/** Returns the milliseconds from a press with the flood fill until the screen shows the far corner filled. */
const timeFill = (page: Page) =>
  page.locator('.tool-layer > div').evaluate(async (layer) => {
    const at = { bubbles: true, isPrimary: true, pointerType: 'mouse', clientX: 200, clientY: 200 }
    const start = performance.now()
    for (const type of ['pointerdown', 'pointerup']) layer.dispatchEvent(new PointerEvent(type, at))
    const view = document.querySelector<HTMLCanvasElement>('.bitmap')!
    // A pixel near the corner opposite to the press is polled once a frame until it has ink. It
    // must be empty beforehand, or the time would be near zero.
    while (!view.getContext('2d')!.getImageData(view.width - 2, view.height - 2, 1, 1).data[3])
      await new Promise(requestAnimationFrame)
    return performance.now() - start
  })

/** Writing, merging and filling on A4 pages, and the memory that a hundred drawn pages hold. */
export default async function ink(fixture: Fixture): Promise<Figure[]> {
  const page = await fixture.browser.newPage()
  // Every bitmap that the page shows is remembered weakly, so that those still alive can be counted.
  await page.addInitScript(`{
    const { drawImage } = CanvasRenderingContext2D.prototype, seen = new WeakSet()
    window.shown = []
    CanvasRenderingContext2D.prototype.drawImage = function (picture, ...place) {
      if (!seen.has(picture)) shown.push(new WeakRef(picture))
      seen.add(picture)
      drawImage.call(this, picture, ...place)
    }
  }`)
  const itemvs = Array.from({ length: drawnPages }, () => lessonPage({ Bgheight: 141, elements: [element({ Title: '春' })] }))
  await openLesson(fixture, { itemvs }, page)
  await takeUpPen(page)
  const turn = (name: string) => page.getByRole('button', { name }).click()

  const written = await write(page, '.pen-pad canvas')
  // A timeout set in an animation frame runs after that frame's callbacks, so the end of the
  // writing is not taken for a pause of the merge.
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))))
  const longestPause = await observeLongTasks(page)
  // Leaving the page and coming back makes it appear as a bitmap. The third turn ends on the
  // second page, which is still empty for the flood fill.
  await turn('下一页')
  await turn('上一页')
  await page.locator('.bitmap').waitFor()
  await turn('下一页')
  const pause = await longestPause()

  await page.getByRole('button', { name: '播放设置' }).click()
  await page.getByRole('tab', { name: '写画' }).click()
  await page.getByRole('button', { name: '填色' }).click()
  const fillTime = await timeFill(page)
  await page.keyboard.press('Escape')

  // The first page is written on and the second filled, so the loop starts at 2 and marks the
  // other 98.
  for (let i = 2; i < drawnPages; i++) {
    await turn('下一页')
    await page.mouse.click(100 + 5 * i, 300)
  }
  // Each page must show its bitmap before the next turn, or it would never be drawn and counted.
  for (let i = 1; i < drawnPages; i++) {
    await turn('上一页')
    await page.locator('.bitmap').waitFor()
  }
  // A WeakRef lets go of its bitmap only when garbage is collected, so without this the count
  // would include dropped ones.
  await page.requestGC()
  const alive = await page.evaluate<number>('shown.filter((picture) => picture.deref()).length')
  await page.close()

  const ratio = written.frameTime / (await bareFrameTime(fixture, written))
  return [
    { label: 'pointer events whose ink missed their frame', value: written.late, unit: 'events', max: 0 },
    { label: `a frame of writing over ${strokes} strokes, to a bare canvas`, value: ratio, unit: '×', max: 1.2 },
    { label: 'longest pause while that A4 page is merged and turned', value: pause, unit: 'ms', max: 50 },
    { label: 'a whole A4 page is filled', value: fillTime, unit: 'ms', max: 300 },
    { label: `decoded bitmaps held by ${drawnPages} drawn pages`, value: alive, unit: 'bitmaps', max: 4 },
  ]
}
