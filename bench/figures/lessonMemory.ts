import { element, page as sheet, picture, sound } from '../../tests/reader/lessons'
import type { Figure, Scene } from '../main'
import { openLesson } from '../reading'

const lessons = 30

/** Lessons are opened and left one after another: what the page's memory has grown by once all have gone. */
export default async function lessonMemory(scene: Scene): Promise<Figure[]> {
  const elements = Array.from({ length: 50 }, (_, i) =>
    element({ Title: '春天来了', Txtpic: 2, Picfilecontent: picture(`${i}`), Aufilecontent: sound(0.1) }),
  )
  const page = await openLesson(scene, { itemvs: [sheet({ elements })] })
  const tool = await page.context().newCDPSession(page)
  await tool.send('Performance.enable')
  /** What is in use once the home has settled. */
  async function used(before = -1): Promise<{ heap: number; nodes: number }> {
    await page.waitForTimeout(500)
    await tool.send('HeapProfiler.collectGarbage')
    const { metrics } = await tool.send('Performance.getMetrics')
    const valueOf = (name: string) => metrics.find((metric) => metric.name === name)!.value
    const nodes = valueOf('Nodes')
    return nodes === before ? { heap: valueOf('JSHeapUsedSize'), nodes } : used(nodes)
  }
  let before = { heap: 0, nodes: 0 }
  for (let i = 0; i <= lessons; i++) {
    await page.getByRole('button', { name: '返回' }).click()
    await page.locator('.reading-page').waitFor({ state: 'detached' })
    // What is loaded once and for all counts as there from the start.
    if (i === 1) before = await used()
    await page.goBack()
    await page.locator('.reading-page').waitFor()
  }
  await page.getByRole('button', { name: '返回' }).click()
  await page.locator('.reading-page').waitFor({ state: 'detached' })
  const after = await used()
  await page.close()
  return [
    { what: `elements of ${lessons} lessons that stayed behind`, value: after.nodes - before.nodes, unit: 'nodes', most: 0 },
    // Browsers keep some notes on everything that runs; the lesson itself weighs more than this.
    { what: 'memory that each left', value: (after.heap - before.heap) / lessons / 1000, unit: 'KB', most: 100 },
  ]
}
