import { join } from 'node:path'
import { Store } from '../../server/db/store'
import { openTables } from '../../server/db/tables'
import { callApi } from '../../server/testing/callApi'
import type { Figure, Fixture } from '../main'
import { signedInPage } from '../reading'

const rows = 200_000

function fillLogs(folder: string) {
  const store = new Store(join(folder, 'qelvo.sqlite'))
  const { logs } = openTables(store)
  store.transaction(() => {
    for (let i = 0; i < rows; i++) {
      const visit = { Ip: `10.0.${i % 250}.7`, Url: 'https://school.example/', Cdate: new Date(1.7e12 + i * 1e5).toISOString() }
      logs.insert({
        ...visit,
        Played: i % 2,
        Lid: i % 500,
        Ltitle: '春天来了',
        Userid: i % 5000,
        Username: `pupil${i}`,
        Realname: '小明',
      })
    }
  })
  store.close()
}

/** An administrator opens each log from his home, while somebody else keeps asking the server. */
export default async function largeLogs(fixture: Fixture): Promise<Figure[]> {
  fillLogs(fixture.folder)
  const page = await signedInPage(fixture)
  const figures: Figure[] = []
  let longestWait = 0
  for (const [tile, name] of Object.entries({ 访问记录: 'visit log', 课程记录: 'lesson log' })) {
    await page.goto(`${fixture.address}/#/homeadmin`)
    const link = page.getByRole('link', { name: tile })
    await link.click({ trial: true })

    const start = performance.now()
    let openedAt = 0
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
    figures.push({ label: `${name} opens, ${rows} rows stored`, value: openedAt - start, unit: 'ms', max: 1000 })
  }
  await page.close()
  return [...figures, { label: 'longest wait of another user meanwhile', value: longestWait, unit: 'ms', max: 100 }]
}
