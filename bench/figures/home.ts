import type { Figure, Fixture } from '../main'

/** The throughput of a 9 Mbit/s line, in bytes per second. */
const bytesPerSecond = 9e6 / 8

/** The public home on a first visit over a slow line: until it can be used, and all that it has loaded then. */
export default async function home({ address, browser }: Fixture): Promise<Figure[]> {
  const page = await browser.newPage()
  const devtools = await page.context().newCDPSession(page)
  let received = 0
  devtools.on('Network.loadingFinished', ({ encodedDataLength }) => (received += encodedDataLength))
  await devtools.send('Network.enable')
  await devtools.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 20,
    downloadThroughput: bytesPerSecond,
    uploadThroughput: bytesPerSecond,
  })

  await page.goto(address, { waitUntil: 'commit' })
  await page.locator('main button:visible, main a:visible, header button:visible').first().click({ trial: true })
  const usable = await page.evaluate(() => performance.now())
  const needed = received
  await page.close()
  return [
    { label: 'public home usable over 9 Mbit/s', value: usable / 1000, unit: 's', max: 2.5 },
    { label: 'loaded until then', value: needed / 1e6, unit: 'MB', max: 1.2 },
  ]
}
