import { element, lessonPage } from '../../tests/reader/lessons'
import type { Figure, Fixture } from '../main'
import { openLesson } from '../reading'

const turns = 60

/** Two pages of 300 elements are turned to and fro: from the click until the other page is painted. */
export default async function pageTurn(fixture: Fixture): Promise<Figure[]> {
  const elements = () =>
    Array.from({ length: 300 }, (_, i) => element({ Title: '春天来了', Left0: 10 * (i % 10), Width0: 10, Fsize0: 1.5 }))
  const page = await openLesson(fixture, { itemvs: [lessonPage({ elements: elements() }), lessonPage({ elements: elements() })] })
  const times = await page.evaluate(async (count) => {
    const durations: number[] = []
    for (let i = 0; i <= count; i++) {
      const start = performance.now()
      if (i) document.querySelector<HTMLElement>(`[aria-label=${i % 2 ? '下一页' : '上一页'}]`)!.click()
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
      durations.push(performance.now() - start)
    }
    return durations.slice(1)
  }, turns)
  await page.close()
  return [{ label: 'a page of 300 elements turns', value: times.toSorted((a, b) => a - b)[turns / 2]!, unit: 'ms', max: 50 }]
}
