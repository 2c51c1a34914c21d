/*
 * Which pages of this browser are open. Each is connected to a database of its own, which the browser doesn't delete while it is:
 * also while the page is busy or frozen. However the page ends, the connection ends with it. Locks are made for this, but exist
 * only with HTTPS.
 */

const prefix = 'page '
export const pageName = `${prefix}${Date.now()} ${Math.random()}`

const connect = (returned: () => unknown) => {
  const opening = indexedDB.open(pageName)
  opening.addEventListener('success', () => {
    opening.result.addEventListener('close', returned)
    // Safari keeps a page that is left for another site, and its connections with it.
    addEventListener('pagehide', () => opening.result.close(), { once: true })
  })
}

/**
 * Makes this page known as open. `returned` is called when it may have been taken for closed: after the way back to it, and when
 * Safari has lost its connection while the tab slept.
 */
export function announcePage(returned: () => unknown) {
  const announceAgain = () => {
    connect(announceAgain)
    returned()
  }
  connect(announceAgain)
  addEventListener('pageshow', ({ persisted }) => persisted && announceAgain())
}

/** the answers about pages that are open, or not yet known to be closed */
const asked = new Map<string, Promise<boolean>>()

/** A page that is closed or reloaded may be connected until after the next one has started. */
const maxClosingMs = 4000
/** On a busy device, one long wait would be over before the answer is heard. */
const waits = 40

async function untilTooLate() {
  for (let i = 0; i < waits; i++) await new Promise((resolve) => setTimeout(resolve, maxClosingMs / waits))
  return false
}

function ask(page: string) {
  const deletion = indexedDB.deleteDatabase(page)
  const deleted = new Promise<boolean>((resolve) => deletion.addEventListener('success', () => resolve(true)))
  // It may come back, so the next one asks again.
  void deleted.then(() => asked.delete(page))
  return Promise.race([deleted, untilTooLate()])
}

export async function isClosed(page: string): Promise<boolean> {
  if (page === pageName) return false
  if (!asked.has(page)) asked.set(page, ask(page))
  return asked.get(page)!
}

/** Deletes what closed pages have left of theirs. */
export async function forgetClosedPages() {
  for (const { name } of await indexedDB.databases()) if (name?.startsWith(prefix)) void isClosed(name)
}
