import { isFetched } from './randfilename'

/** The first pause between two tries, which doubles, and the number of tries until only a new connection helps. */
const [firstPauseMs, maxTries] = [300, 8]

/** Resolves when a picture that failed may be tried again: after a pause, or when the device is online again. */
export function nextTry(tries: number): Promise<void> {
  return new Promise((resolve) => {
    const listening = new AbortController()
    const timer = tries <= maxTries ? setTimeout(go, firstPauseMs * 2 ** tries) : undefined
    function go() {
      clearTimeout(timer)
      listening.abort()
      resolve()
    }
    addEventListener('online', go, { signal: listening.signal })
  })
}

const failures = new WeakMap<HTMLImageElement, { src: string; tries: number }>()

/** Loads pictures that failed again, wherever they stand, when the network is back. */
export function mendBrokenPictures() {
  const mend = async ({ target }: Event) => {
    if (!(target instanceof HTMLImageElement) || !isFetched(target.getAttribute('src') ?? '')) return
    const { src } = target
    const before = failures.get(target)
    const tries = before?.src === src ? before.tries + 1 : 1
    failures.set(target, { src, tries })
    await nextTry(tries)
    if (target.isConnected && target.src === src) target.src = src
  }
  // Errors of pictures don't bubble.
  addEventListener('error', mend, true)
}
