import type { Router } from 'vue-router'
import { loadEncryption } from '../core/api/encrypt'
import { pending } from '../core/api/send'

/** The first screen and its pictures have the network to themselves for this long, and longer while somebody waits for a reply. */
const delayMs = 3000

/** A file that doesn't arrive undoes an installation. The next one goes on where it ended. */
const retryMs = 30_000

/** Returns whether the service worker is installed. There is none without HTTPS, nor in some private windows. */
async function installServiceWorker() {
  try {
    const registration = await navigator.serviceWorker.register('/serviceWorker.js')
    registration.installing?.addEventListener('statechange', ({ target }) => {
      if ((target as ServiceWorker).state === 'redundant' && !registration.active) setTimeout(installServiceWorker, retryMs)
    })
    await navigator.serviceWorker.ready
    return true
  } catch (error) {
    // The script didn't arrive. Where there may be no worker, the error is another one.
    if (navigator.serviceWorker && error instanceof TypeError) setTimeout(installServiceWorker, retryMs)
    return false
  }
}

async function preload(router: Router) {
  const { preloadOptions, preloadScreens } = await import('./preload')
  preloadOptions()
  await preloadScreens(router)
}

/** Prepares this device, in the background, to start and to open lesson files while the server can't be reached. */
export async function prepareOffline(router: Router) {
  await router.isReady()
  // Whoever opens the list of lesson files may be about to leave the network.
  router.afterEach(({ path }) => void (path === '/offlinefile' && preload(router)))
  if (router.currentRoute.value.path === '/offlinefile') void preload(router)
  do await new Promise((resolve) => setTimeout(resolve, delayMs))
  while (pending.requests)
  // A window that is still open when the server gets a newer client can sign in, and keeps what was typed.
  void loadEncryption()
  const isInstalled = await installServiceWorker()
  const { preloadOptions, preloadScreens } = await import('./preload')
  preloadOptions()
  // Without it, at least the page that is open keeps working.
  if (!isInstalled) await preloadScreens(router)
}
