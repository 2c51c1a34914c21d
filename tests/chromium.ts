import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { chromium } from '@playwright/test'

const names = ['chromium', 'chromium-browser', 'google-chrome']

function installed() {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find((path) => existsSync(path))
}

/** Playwright's own, which it fetches once. */
function fetched() {
  const path = chromium.executablePath()
  if (!existsSync(path)) spawnSync('npx', ['playwright', 'install', 'chromium'], { stdio: 'inherit' })
  return path
}

/** Where Chromium is: given, installed, or fetched. */
export function findChromium(): string {
  const path = process.env.CHROME_PATH || installed() || fetched()
  if (existsSync(path)) return path
  console.error('The browser tests need Chromium: install it, or give its path in CHROME_PATH.')
  process.exit(1)
}
