/*
 * Fetches the client's own files over a bad line. A browser waits without end for a script that doesn't arrive, and remembers
 * one that failed. So each file is fetched whole first: by the service worker, or else into the browser's cache, where the
 * import finds it. This module is part of the start page, so it imports nothing.
 */

/** Pauses between the tries to fetch a file. */
const pauses = [300, 1000, 3000, 3000, 3000]
/** A try has failed when nothing moves for so long. On a line that is only slow, the limit grows until files arrive. */
const [minPatienceMs, maxPatienceMs] = [3000, 40_000]
let patienceMs = minPatienceMs
/** More would keep the person's requests waiting, since browsers open only six connections to a server. */
const maxParallel = 16

const fetchOnce = fetch

/**
 * Returns whether a response is the client's own file. A network that wants a sign-in answers everything with its own page, or
 * leads there. A proxy answers for a stopped server with a status from 500 on.
 */
export async function isOwn(response: Response): Promise<boolean> {
  if (response.type === 'opaqueredirect' || response.status >= 500) return false
  const isPage = /html/.test(response.headers.get('Content-Type') ?? '')
  return !isPage || (await response.clone().text()).includes('id="app"')
}

/** Fetches a file of the client once, or returns nothing if it doesn't arrive whole. */
export async function tryToFetch(request: Request, silenceMs: number): Promise<Response | undefined> {
  const ending = new AbortController()
  let timer: ReturnType<typeof setTimeout>
  const noteProgress = () => {
    clearTimeout(timer)
    timer = setTimeout(() => ending.abort(), silenceMs)
  }
  noteProgress()
  try {
    const response = await fetchOnce(request, { signal: ending.signal })
    const reader = response.clone().body?.getReader()
    for (let isWhole = !reader; !isWhole; isWhole = (await reader!.read()).done) noteProgress()
    return (await isOwn(response)) ? response : undefined
  } catch {
    if (ending.signal.aborted) patienceMs = Math.min(2 * silenceMs, maxPatienceMs)
    return undefined
  } finally {
    clearTimeout(timer!)
  }
}

/**
 * Returns a file of the client that another window, or the service worker, has fetched meanwhile. To fetch it anew would take it out
 * of the browser's cache, and whoever was about to load it from there would wait for the new request, without end.
 */
const findKept = async (file: Request) =>
  new URL(file.url).pathname.startsWith('/assets/')
    ? tryToFetch(new Request(file, { mode: 'same-origin', cache: 'only-if-cached' }), patienceMs)
    : undefined

/** Fetches a whole file of the client, in several tries. */
export async function fetchWhole(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  for (let tries = 0; ; tries++) {
    const start = Date.now()
    const request = new Request(input, init)
    const kept = tries ? await findKept(request) : undefined
    // Chromium doesn't keep a file whose rest it has fetched after a broken connection.
    const response = kept ?? (await tryToFetch(tries ? new Request(request, { cache: 'reload' }) : request, patienceMs))
    if (response) {
      patienceMs = Math.max(minPatienceMs, 3 * (Date.now() - start))
      return response
    }
    if (tries === pauses.length) throw new TypeError('The server was not reached.')
    await new Promise((resolve) => setTimeout(resolve, pauses[tries]))
  }
}

/** The files that have arrived or will, by their path. */
const files = new Map<string, Promise<void>>()
/** Those that no request was sent for yet. What was asked for last comes first: that is what somebody waits for. */
const waiting = new Map<string, () => Promise<void>>()
let running = 0

async function fetchWaiting() {
  if (running === maxParallel) return
  running++
  for (let next = [...waiting].pop(); next; next = [...waiting].pop()) {
    const [path, fetchFile] = next
    waiting.delete(path)
    await fetchFile()
  }
  running--
}

function fetchIntoCache(path: string): Promise<void> {
  const fetchFile = waiting.get(path)
  const file =
    files.get(path) ??
    new Promise((resolve, reject) => {
      waiting.set(path, async () => {
        const response = await fetchWhole(path).catch(() => undefined)
        if (response?.ok) return resolve()
        files.delete(path)
        reject(new TypeError(`${path} did not arrive.`))
      })
    })
  files.set(path, file)
  if (fetchFile && waiting.delete(path)) waiting.set(path, fetchFile)
  void fetchWaiting()
  return file
}

/** Fetches files into the browser's cache, each once. Those that arrived are kept when others fail. */
export async function fetchFiles(paths: string[]) {
  // The service worker does it for the pages that it serves.
  if (navigator.serviceWorker?.controller) return
  await Promise.all(paths.map(fetchIntoCache))
}

/** Returns whether the server has a newer client than this page. Its code may be gone then. */
export async function isOutdated(): Promise<boolean> {
  const entry = document.querySelector('template')?.content.querySelector('script')?.getAttribute('src')
  // With a query, the service worker doesn't answer with its own copy.
  const page = await (await fetchWhole('/?newest', { cache: 'no-store' })).text()
  return !!entry && page.includes('id="app"') && !page.includes(entry)
}
