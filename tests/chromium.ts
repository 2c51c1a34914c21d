import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { chromium } from '@playwright/test'

/** The headless shell, where there is one, needs half the processor time. */
const names = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome']

function findOnPath() {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find((path) => existsSync(path))
}

/** Returns the path of Playwright's own Chromium, downloading it the first time. */
function download() {
  const path = chromium.executablePath()
  if (!existsSync(path)) spawnSync('npx', ['playwright', 'install', 'chromium'], { stdio: 'inherit' })
  return path
}

/** Returns the path of Chromium: from CHROME_PATH, from the PATH, or downloaded. */
export function findChromium(): string {
  const path = process.env.CHROME_PATH || findOnPath() || download()
  if (existsSync(path)) return path
  console.error('The browser tests need Chromium: install it, or give its path in CHROME_PATH.')
  process.exit(1)
}
