/*
 * Fills the store of a running server and times how long its lists take to open for an
 * administrator. While a list opens, a second caller sends one request after another, and its
 * longest wait over all the lists becomes the last figure.
 */
import { join } from 'node:path'
import { storeFileName } from '../server/db/context'
import { Store } from '../server/db/store'
import { openTables, type Tables } from '../server/db/tables'
import { callApi } from '../server/testing/callApi'
import type { Figure, Fixture } from './main'
import { signedInPage } from './reading'

/** Writes rows straight into the running server's store, calling `insert` with each number below `count`. */
export function fillStore({ folder }: Fixture, count: number, insert: (tables: Tables, i: number) => unknown) {
  const store = new Store(join(folder, storeFileName))
  const tables = openTables(store)
  // One transaction around all rows spares a commit for each.
  store.transaction(() => {
    for (let i = 0; i < count; i++) insert(tables, i)
  })
  store.close()
}

/** An administrator opens each list from his home, while somebody else keeps asking the server. */
export async function openLists(fixture: Fixture, labelByTile: Record<string, string>): Promise<Figure[]> {
  const page = await signedInPage(fixture)
  const figures: Figure[] = []
  let longestWait = 0
  for (const [tile, label] of Object.entries(labelByTile)) {
    await page.goto(`${fixture.address}/#/homeadmin`)
    const link = page.getByRole('link', { name: tile })
    // A trial click waits until the link can be clicked but doesn't click it, so the loading of
    // the home page stays out of the time.
    await link.click({ trial: true })

    const start = performance.now()
    let openedAt = 0
    // Not awaited here, so that the loop below can send requests meanwhile. `finally` sets
    // `openedAt` after a failure too, which ends the loop; `await opening` then throws the error.
    const opening = link
      .click()
      .then(() => page.waitForFunction(() => document.querySelector('tbody tr')))
      .finally(() => (openedAt = performance.now()))
    // oxlint-disable-next-line no-unmodified-loop-condition -- `opening` sets it
    while (!openedAt) {
      const asked = performance.now()
      await callApi(fixture.address, undefined, 'sys/getpublickey')
      longestWait = Math.max(longestWait, performance.now() - asked)
    }
    await opening
    figures.push({ label, value: openedAt - start, unit: 'ms', max: 1000 })
  }
  await page.close()
  return [...figures, { label: 'longest wait of another user meanwhile', value: longestWait, unit: 'ms', max: 100 }]
}
