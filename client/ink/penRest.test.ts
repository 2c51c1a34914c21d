/*
 * Checks with real timers that painting tiles is slowed by a held pointer and loses none.
 */
import { expect, test, vi } from 'vitest'
import { besidePen, holdStill } from './penRest'

test('a merge goes on in short turns under a pen, and at once when it is lifted', async () => {
  const page = new EventTarget()
  // Gives the code under test a global event target that the test can dispatch to.
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
  const tiles = Array.from({ length: 100 }, (_, i) => i)
  const painted: number[] = []
  async function merge() {
    for await (const tile of besidePen(tiles)) {
      // Blocks for a millisecond, as painting a tile would.
      for (const start = performance.now(); performance.now() < start + 1;);
      painted.push(tile)
    }
  }
  holdStill({ pointerId: 1 } as PointerEvent)
  const merged = merge()
  // Without a pen all of it takes a third of this.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(painted.length).toBeGreaterThan(0)
  expect(painted.length).toBeLessThan(tiles.length)
  // The id must match and no button be pressed, or the pen still counts as down.
  page.dispatchEvent(Object.assign(new Event('pointerup'), { pointerId: 1, buttons: 0 }))
  await merged
  expect(painted).toEqual(tiles)
})
