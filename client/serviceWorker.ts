import { ExpirationPlugin } from 'workbox-expiration'
import { addPlugins, matchPrecache, precacheAndRoute } from 'workbox-precaching'
import { registerRoute } from 'workbox-routing'
import { CacheFirst } from 'workbox-strategies'
import { fetchWhole, isOwn, tryToFetch } from './core/files/fetchWhole'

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

// The libraries fetch through this function too. A file that fails would undo the whole installation.
self.fetch = fetchWhole

/** The page comes from the server whenever that answers, so a reload always brings the newest version. */
const startPage = async ({ request }: { request: Request }) =>
  (await tryToFetch(request, serverTimeoutMs)) ?? (await matchPrecache('index.html')) ?? fetchWhole(request.url)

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
