import { expect, test } from 'vitest'
import { Raster, type Step } from './Raster'

/** A raster whose versions are numbers, and whose steps hold what the test says. */
class Numbers extends Raster<number> {
  version = 0
  constructor(private held: () => Omit<Step, 'undo'>) {
    super()
  }
  picture = async () => undefined
  read = () => Promise.reject(new Error('no picture'))
  change = () => Promise.reject(new Error('no picture'))
  cleared = () => 0
  protected show() {}
  protected noteVersion() {
    const { version } = this
    return () => ({ undo: () => void (this.version = version), ...this.held() })
  }
}

test.each([
  { what: 'small', held: { bytes: 1e6 }, steps: 20 },
  { what: 'large', held: { bytes: 20e6 }, steps: 10 },
  { what: 'as large as a photograph', held: { bytes: 48e6 }, steps: 6 },
  { what: 'enormous', held: { bytes: 1e9 }, steps: 1 },
])('steps that are $what: $steps of 20 can be undone', async ({ held, steps }) => {
  const raster = new Numbers(() => ({ ...held }))
  for (let i = 1; i <= 20; i++) await raster.replace(() => (raster.version = i))
  while (await raster.undo());
  expect(raster.version).toBe(20 - steps)
})
