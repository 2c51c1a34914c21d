// Runs figures on a processor that is six times slower.
import { chromium, type Page } from '@playwright/test'
const rate = Number(process.env.SLOW ?? 6)
const launch = chromium.launch.bind(chromium)
const slow = async (page: Page) => {
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate })
  return page
}
chromium.launch = async (options) => {
  const browser = await launch(options)
  const newPage = browser.newPage.bind(browser)
  browser.newPage = async (o) => slow(await newPage(o))
  return browser
}
// Imported only now: a static import would be evaluated before the lines above, and `main` would
// launch its browsers without the slowdown.
await import('./main')
