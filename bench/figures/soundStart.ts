import { element, lessonPage, sound } from '../../tests/reader/lessons'
import type { Figure, Fixture } from '../main'
import { median } from '../median'
import { openLesson } from '../reading'

/** Elements that follow each other without a pause: the time between the end of one sound and the beginning of the next. */
export default async function soundStart(fixture: Fixture): Promise<Figure[]> {
  const elements = Array.from({ length: 10 }, () => element({ Title: '春天来了', Staytime: 0, Aufilecontent: sound(0.3) }))
  const page = await openLesson(fixture, { itemvs: [lessonPage({ elements })] })
  const gaps = page.evaluate(
    (count) =>
      new Promise<number[]>((resolve) => {
        const found: number[] = []
        let ended = 0
        // Patches `play` to time the gap from each sound's `ended` event to the next one's `playing`.
        const play = HTMLMediaElement.prototype.play
        HTMLMediaElement.prototype.play = function () {
          this.addEventListener('playing', () => ended && found.push(performance.now() - ended), { once: true })
          this.addEventListener(
            'ended',
            () => {
              ended = performance.now()
              if (found.length === count - 1) resolve(found)
            },
            { once: true },
          )
          return play.call(this)
        }
      }),
    elements.length,
  )
  await page.getByRole('button', { name: '开始' }).click()
  const value = median(await gaps)
  await page.close()
  return [{ label: 'a sound begins after its time', value, unit: 'ms', max: 100 }]
}
