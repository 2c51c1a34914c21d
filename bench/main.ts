import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium } from '@playwright/test'
import type { User } from '../records/user'
import { spawnServer } from '../server/testing/spawnServer'
import { accountHelpers } from '../server/testing/testServer'
import { findChromium } from '../tests/chromium'

export interface Figure {
  what: string
  value: number
  unit: string
  /** what it should be at most */
  most: number
}

/** What a measurement works with: a server just started, in a process of its own. */
export interface Scene {
  address: string
  administrator: User
  browser: Browser
}

// Every file in `figures` measures one thing, and answers what it found.
const folder = mkdtempSync(join(tmpdir(), 'qelvo-'))
const server = await spawnServer(folder)
const browser = await chromium.launch({ executablePath: findChromium() })
try {
  const administrator = await (await accountHelpers(server.address)).signIn('admin', server.password)
  const wanted = process.argv[2] ?? ''
  for (const file of readdirSync(join(import.meta.dirname, 'figures')).filter((name) => name.includes(wanted))) {
    const { default: measure } = await import(`./figures/${file}`)
    const figures: Figure[] = await measure({ address: server.address, administrator, browser } satisfies Scene)
    for (const { what, value, unit, most } of figures)
      console.log(`${value <= most ? '✓' : '✗'} ${what}: ${Number(value.toFixed(2))} ${unit} (at most ${most})`)
  }
} finally {
  await browser.close()
  server.kill()
  rmSync(folder, { recursive: true })
}
