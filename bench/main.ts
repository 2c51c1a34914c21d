import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium } from '@playwright/test'
import type { User } from '../records/user'
import { spawnServer } from '../server/testing/spawnServer'
import { accountHelpers } from '../server/testing/testServer'
import { findChromium } from '../tests/chromium'

export interface Figure {
  label: string
  value: number
  unit: string
  /** The limit that the value should not exceed. */
  max: number
}

/** What every measurement gets: a fresh server in its own process, its administrator, and a browser. */
export interface Fixture {
  address: string
  /** the server's data folder, for filling its store quickly */
  folder: string
  administrator: User
  browser: Browser
}

/** Prints the figures of a measurement, and returns whether all keep their limits. */
async function run(measure: (fixture: Fixture) => Promise<Figure[]>) {
  const root = mkdtempSync(join(tmpdir(), 'qelvo-'))
  const folder = join(root, 'data')
  const server = await spawnServer(folder)
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const administrator = await (await accountHelpers(server.address)).signIn('admin', server.password)
    const figures = await measure({ address: server.address, folder, administrator, browser })
    for (const { label, value, unit, max } of figures)
      console.log(`${value <= max ? '✓' : '✗'} ${label}: ${Number(value.toFixed(2))} ${unit} (at most ${max})`)
    return figures.every(({ value, max }) => value <= max)
  } finally {
    await browser.close()
    await server.stop('SIGKILL')
    rmSync(root, { recursive: true })
  }
}

// Every file in `figures` measures one thing and returns its figures. One that fails doesn't end the others.
const wanted = process.argv[2] ?? ''
for (const file of readdirSync(join(import.meta.dirname, 'figures')).filter((name) => name.includes(wanted))) {
  const holds = await import(`./figures/${file}`)
    .then(({ default: measure }) => run(measure))
    .catch((error) => {
      console.error(`✗ ${file} failed:`, error)
      return false
    })
  if (!holds) process.exitCode = 1
}
