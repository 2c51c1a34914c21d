import { onScopeDispose } from 'vue'

/** Ends with the signal, or with the screen. */
export function wait(seconds: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const stop = () => {
      clearTimeout(timer)
      reject(signal.reason)
    }
    const timer = setTimeout(() => {
      signal.removeEventListener('abort', stop)
      resolve()
    }, seconds * 1000)
    if (signal.aborted) stop()
    else signal.addEventListener('abort', stop, { once: true })
  })
}

/**
 * Work that goes on by itself, one thing at a time: beginning a new one ends the one before, and everything
 * ends with the screen. What is ended never acts again.
 */
export function useTask() {
  let running = new AbortController()

  function stop() {
    running.abort()
  }
  function begin(work: (signal: AbortSignal) => Promise<unknown>) {
    stop()
    const { signal } = (running = new AbortController())
    work(signal).catch((error: unknown) => {
      if (!signal.aborted) throw error
    })
  }
  onScopeDispose(stop)
  return { begin, stop }
}
export type Task = ReturnType<typeof useTask>
