import { ExpirationPlugin } from 'workbox-expiration'
import { addPlugins, matchPrecache, precacheAndRoute } from 'workbox-precaching'
import { registerRoute } from 'workbox-routing'
import { CacheFirst } from 'workbox-strategies'

/*
 * The service worker lets the client start without its server. It handles the client's own files only, never endpoints or
 * media. A new version takes over only when every page of the old one is closed: until then those pages find their files
 * in the old cache, so no open work is lost to a reload.
 */

declare const self: { clients: { claim(): Promise<void> }; fetch: typeof fetch; __WB_MANIFEST: string[] }

/** After this time without an answer, the page starts from the cache. */
const serverTimeoutMs = 4000
/** The limit for files that are kept from their first use on. The reading font alone has some 250 pieces. */
const maxUsedFiles = 400

const wait = (ms: number) => new Promise<undefined>((resolve) => setTimeout(resolve, ms))

/** Returns whether a response is the client's own file. A network that wants a sign-in answers everything with its own page. */
async function isOwn(response: Response): Promise<boolean> {
  const isPage = /html/.test(response.headers.get('Content-Type') ?? '')
  return !isPage || (await response.clone().text()).includes('id="app"')
}

const fetchOnce = self.fetch
/** Pauses between the tries to fetch a file. One that fails would undo the whole installation. */
const pauses = [300, 1000, 3000, 10_000]
const maxSilenceMs = 15_000

/** Fetches a whole file of the client, or nothing. */
async function tryToFetch(request: Request): Promise<Response | undefined> {
  const ending = new AbortController()
  const timer = setTimeout(() => ending.abort(), maxSilenceMs)
  try {
    const response = await fetchOnce(request, { signal: ending.signal })
    clearTimeout(timer)
    // The connection may break in the middle.
    await response.clone().arrayBuffer()
    return response.status < 500 && (await isOwn(response)) ? response : undefined
  } catch {
    return undefined
  }
}

// The libraries fetch through this function too.
self.fetch = async (input, init) => {
  const request = new Request(input, init)
  for (const pause of pauses) {
    const response = await tryToFetch(request.clone())
    if (response) return response
    await wait(pause)
  }
  throw new TypeError('The server was not reached.')
}

/** The page comes from the server whenever that answers, so a reload always brings the newest version. */
async function startPage({ request }: { request: Request }) {
  const fetched = fetchOnce(request)
  const response = await Promise.race([fetched, wait(serverTimeoutMs)]).catch(() => undefined)
  // A proxy answers for a stopped server with a status from 500 on.
  const isAnswered = response && response.status < 500 && (await isOwn(response))
  return isAnswered ? response : ((await matchPrecache('index.html')) ?? fetched)
}

registerRoute(({ request, url }) => request.mode === 'navigate' && /^\/(index\.html)?$/.test(url.pathname), startPage)

/** Earlier versions have stored foreign pages as scripts. */
const onlyOwn = async ({ cachedResponse }: { cachedResponse?: Response }) =>
  cachedResponse && (await isOwn(cachedResponse)) ? cachedResponse : null
addPlugins([{ cachedResponseWillBeUsed: onlyOwn }])
// oxlint-disable-next-line no-underscore-dangle -- the build puts the list of files here
precacheAndRoute(self.__WB_MANIFEST)

const usedFiles = new CacheFirst({
  cacheName: 'used-files',
  plugins: [new ExpirationPlugin({ maxEntries: maxUsedFiles }), { cachedResponseWillBeUsed: onlyOwn }],
})
registerRoute(
  ({ sameOrigin, url }) => sameOrigin && url.pathname.startsWith('/assets/'),
  // File names contain a hash of the content, so a match in any cache is valid. A newer page finds there what its waiting worker has stored.
  async (options) =>
    (await onlyOwn({ cachedResponse: await caches.match(options.request, { ignoreVary: true }) })) ?? usedFiles.handle(options),
)

// The page that installed the first version is served at once, without a reload.
addEventListener('activate', () => void self.clients.claim())
