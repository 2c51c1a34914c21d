import { displays } from '../../records/item0'
import { element, lessonPage, picture, sound } from '../../tests/reader/lessons'
import type { Figure, Fixture } from '../main'
import { openLesson } from '../reading'

const lessons = 30
/** The baseline is taken after this many lessons, so that code loaded once does not count. */
const warmUps = 5

/** Lessons are opened and left one after another: what the page's memory has grown by once all have gone. */
export default async function lessonMemory(fixture: Fixture): Promise<Figure[]> {
  const elements = Array.from({ length: 50 }, (_, i) =>
    element({ Title: '春天来了', Txtpic: displays.both, Picfilecontent: picture(`${i}`), Aufilecontent: sound(0.1) }),
  )
  const page = await openLesson(fixture, { itemvs: [lessonPage({ elements })] })
  // Some seconds after the start the client prepares for working offline, which adds a few nodes once.
  await page.waitForFunction(
    () => Object.keys(localStorage).some((key) => key.startsWith('Options')) && navigator.serviceWorker.controller,
  )
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable')
  /** Returns the heap size and the number of DOM nodes, once that number has settled. */
  async function memoryInUse(before = -1): Promise<{ heap: number; nodes: number }> {
    await page.waitForTimeout(500)
    await devtools.send('HeapProfiler.collectGarbage')
    const { metrics } = await devtools.send('Performance.getMetrics')
    const valueOf = (name: string) => metrics.find((metric) => metric.name === name)!.value
    const nodes = valueOf('Nodes')
    return nodes === before ? { heap: valueOf('JSHeapUsedSize'), nodes } : memoryInUse(nodes)
  }
  const address = page.url()
  let before = { heap: 0, nodes: 0 }
  for (let i = 0; i < warmUps + lessons; i++) {
    await page.getByRole('button', { name: '返回' }).click()
    await page.locator('.reading-page').waitFor({ state: 'detached' })
    if (i === warmUps) before = await memoryInUse()
    // Only the hash changes, so the client goes on running.
    await page.goto(address)
    await page.locator('.reading-page').waitFor()
  }
  await page.getByRole('button', { name: '返回' }).click()
  await page.locator('.reading-page').waitFor({ state: 'detached' })
  const after = await memoryInUse()
  await page.close()
  return [
    { label: `elements of ${lessons} lessons that stayed behind`, value: after.nodes - before.nodes, unit: 'nodes', max: 0 },
    // The browser's own bookkeeping grows a little; a leaked lesson would weigh more than this limit.
    { label: 'memory that each left', value: (after.heap - before.heap) / lessons / 1000, unit: 'KB', max: 100 },
  ]
}
