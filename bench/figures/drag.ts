/*
 * Measures how smoothly the designer follows the mouse. The page itself collects the time of each
 * animation frame until the pointer is released, while the test moves the mouse from outside. The
 * figure is the mean interval between those frames.
 */
import { uses } from '../../records/item0'
import { element, lessonPage } from '../../tests/reader/lessons'
import type { Figure, Fixture } from '../main'
import { openLesson } from '../reading'

const moves = 200

/** One of 200 elements on a page is dragged about in the designer: how many frames are drawn meanwhile. */
export default async function drag(fixture: Fixture): Promise<Figure[]> {
  const elements = Array.from({ length: 200 }, (_, i) =>
    element({ Title: '春天来了', Left0: 10 * (i % 10), Width0: 10, Height0: 4, Fsize0: 1.5 }),
  ).map((each, i) => ({ ...each, Static: i % 2 ? uses.static : uses.dynamic }))
  const page = await openLesson(fixture, { itemvs: [lessonPage({ elements, Bgheight: 300 })] })
  await page.goto(page.url().replace('showlessonread', 'itemdesign'))
  const word = page.locator('.design-element').nth(5)
  await word.hover()
  const { x, y } = (await word.boundingBox())!
  await page.mouse.move(x + 20, y + 10)
  await page.mouse.down()
  // Not awaited yet: the loop in the page ends only at pointerup, which the lines below bring
  // about.
  const frames = page.evaluate(async () => {
    const release = new AbortController()
    addEventListener('pointerup', () => release.abort())
    const times: number[] = []
    while (!release.signal.aborted) times.push(await new Promise(requestAnimationFrame))
    return times
  })
  // At i = 0 this is the point where the button was pressed, so the drag starts without a jump.
  for (let i = 0; i < moves; i++) await page.mouse.move(x + 20 + 200 * Math.sin(i / 20), y + 10 + i)
  await page.mouse.up()
  const times = await frames
  await page.close()
  // 301 times have 300 intervals between them, so 5,000 ms would give 16.7 ms.
  const value = (times.at(-1)! - times[0]!) / (times.length - 1)
  return [{ label: 'a frame while one of 200 elements is dragged', value, unit: 'ms', max: 1000 / 54 }]
}
