/*
 * Tests the queue and the undo history of `Raster` without a canvas. Small subclasses use plain
 * numbers as versions, and their steps report a made-up size, so that the memory budget can be
 * reached cheaply. Undoing until nothing is left then shows how far back the history went.
 */
import { expect, test } from 'vitest'
import type { Painting } from './Painting'
import { type Draw, Raster } from './Raster'

/** A raster whose versions are numbers, and whose steps hold as much memory as the test says. */
class Numbers extends Raster<number> {
  version = 0
  constructor(private bytes: number) {
    super()
  }
  picture = async () => undefined
  read = () => Promise.reject(new Error('no picture'))
  change = () => Promise.reject(new Error('no picture'))
  cleared = () => 0
  protected show() {}
  protected noteVersion() {
    const { version } = this
    return () => ({ undo: () => void (this.version = version), picture: { countBytes: () => this.bytes } })
  }
}

// At 20 MB, ten steps take 200 of the 300 MB, but the eleventh is held to the 64 MB limit and
// goes. At 48 MB, six take 288 and a seventh would exceed 300. The newest step stays whatever its
// size.
test.each([
  { what: 'small', bytes: 1e6, steps: 20 },
  { what: 'large', bytes: 20e6, steps: 10 },
  { what: 'as large as a photograph', bytes: 48e6, steps: 6 },
  { what: 'enormous', bytes: 1e9, steps: 1 },
])('steps that are $what: $steps of 20 can be undone', async ({ bytes, steps }) => {
  const raster = new Numbers(bytes)
  for (let i = 1; i <= 20; i++) await raster.replace(() => (raster.version = i))
  while (await raster.undo());
  expect(raster.version).toBe(20 - steps)
})

test('a change is under way until it is done, and reading is none', async () => {
  const raster = new Numbers(1)
  const reading = raster.settled()
  expect(raster.isBusy).toBe(false)
  // The count of changes rises at the call, before the queued task runs.
  const change = raster.replace(() => (raster.version = 1))
  expect(raster.isBusy).toBe(true)
  await Promise.all([reading, change])
  expect(raster.isBusy).toBe(false)
})

test('undo goes back to what was painted for good, and not behind it', async () => {
  const pictureOf = (value: number): Painting =>
    ({ value, countBytes: () => 1, paint: async () => pictureOf(value + 1) }) as never
  class Drawn extends Numbers {
    draw = (draw: Draw) => this.enqueueChange(() => this.paint(draw, pictureOf(this.version)))
    protected override show(picture?: unknown) {
      this.version = (picture as { value: number }).value
    }
  }
  const raster = new Drawn(1)
  const mark = () => undefined
  await raster.draw((_, paint) => paint(mark))
  // Versions 2 and 3 are for good, which drops the step of the first drawing. Undo leads from 5 to
  // 4 and 3.
  await raster.draw(async (_, paint, forGood) => {
    await forGood(mark)
    await forGood(mark)
    await paint(mark)
    await paint(mark)
  })
  expect(raster.version).toBe(5)
  while (await raster.undo());
  expect(raster.version).toBe(3)
})
