/*
 * Measures how much main memory the browser's renderers gain while thirty pages are written on.
 * The pen is taken up before the first reading, so that its own cost is not counted. Each page
 * then gets 25 wavy strokes by synthetic pointer events, and a second reading follows the last
 * page.
 */
import { readFileSync } from 'node:fs'
import { element, lessonPage } from '../../tests/reader/lessons'
import type { Figure, Fixture } from '../main'
import { openLesson, takeUpPen } from '../reading'

const pages = 30
const strokes = 25

/** Every page of a lesson is written all over: what the browser's memory has grown by. */
export default async function inkMemory(fixture: Fixture): Promise<Figure[]> {
  const page = await openLesson(fixture, {
    itemvs: Array.from({ length: pages }, (_, i) => lessonPage({ elements: [element({ Title: `${i}` })] })),
  })
  // A session with the browser rather than one page, since the list of processes belongs to the
  // whole browser.
  const devtools = await fixture.browser.newBrowserCDPSession()
  /** Returns the megabytes of main memory that the browser's pages take. */
  async function memoryInUse() {
    // On a busy machine the last pages are still being encoded.
    do await page.waitForTimeout(2000)
    while (page.workers().length)
    await page.requestGC()
    await page.waitForTimeout(1000)
    const { processInfo } = await devtools.send('SystemInfo.getProcessInfo')
    // VmRSS is given in kB, so 512,000 becomes 512 MB. The sum covers all renderer processes, and
    // /proc limits this to Linux.
    return processInfo
      .filter(({ type }) => type === 'renderer')
      .map(({ id }) => Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, 'utf8'))![1]) / 1000)
      .reduce((sum, each) => sum + each, 0)
  }
  await takeUpPen(page)
  const before = await memoryInUse()
  for (let i = 0; i < pages; i++) {
    await page.locator('.pen-pad.live canvas').evaluate((canvas: HTMLCanvasElement, strokes) => {
      const { left, top } = canvas.getBoundingClientRect()
      const mouse = { bubbles: true, isPrimary: true, pointerType: 'mouse' }
      for (let stroke = 0; stroke < strokes; stroke++)
        for (let x = 0; x <= 1000; x += 20) {
          const type = x === 0 ? 'pointerdown' : x === 1000 ? 'pointerup' : 'pointermove'
          const at = {
            buttons: Number(x < 1000),
            clientX: left + 50 + x,
            clientY: top + 50 + 24 * stroke + 20 * Math.sin(x / 50),
          }
          canvas.dispatchEvent(new PointerEvent(type, { ...mouse, ...at }))
        }
    }, strokes)
    // The last page has no next one, so nothing is clicked there.
    if (i < pages - 1) await page.getByRole('button', { name: '下一页' }).click()
    await page.waitForTimeout(1500)
  }
  const after = await memoryInUse()
  await page.close()
  return [{ label: `memory that ${pages} written pages take`, value: after - before, unit: 'MB', max: 400 }]
}
