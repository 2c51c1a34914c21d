import type { Figure, Scene } from '../main'

/** bytes a second of a 9 Mbit/s line */
const line = 9e6 / 8

/** The public home on a first visit over a slow line: until it can be used, and all that it has loaded then. */
export default async function home({ address, browser }: Scene): Promise<Figure[]> {
  const page = await browser.newPage()
  const wire = await page.context().newCDPSession(page)
  let received = 0
  wire.on('Network.loadingFinished', ({ encodedDataLength }) => (received += encodedDataLength))
  await wire.send('Network.enable')
  await wire.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 20,
    downloadThroughput: line,
    uploadThroughput: line,
  })

  await page.goto(address, { waitUntil: 'commit' })
  await page.locator('main button:visible, main a:visible, header button:visible').first().click({ trial: true })
  const usable = await page.evaluate(() => performance.now())
  const needed = received
  await page.close()
  return [
    { what: 'public home usable over 9 Mbit/s', value: usable / 1000, unit: 's', most: 2.5 },
    { what: 'loaded until then', value: needed / 1e6, unit: 'MB', most: 1.2 },
  ]
}
