import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { chromium } from '@playwright/test'

const names = ['chromium', 'chromium-browser', 'google-chrome']
const folders = (process.env.PATH ?? '').split(delimiter)

/** Where Chromium is: given, installed, or fetched by Playwright. */
export function findChromium(): string {
  const installed = names.flatMap((name) => folders.map((folder) => join(folder, name))).find((path) => existsSync(path))
  const path = process.env.CHROME_PATH || installed || chromium.executablePath()
  if (!existsSync(path)) spawnSync('npx', ['playwright', 'install', 'chromium'], { stdio: 'inherit' })
  if (!existsSync(path)) throw new Error('The browser tests need Chromium: install it, or give its path in CHROME_PATH.')
  // Workers, which ask again, find it at once.
  return (process.env.CHROME_PATH = path)
}
