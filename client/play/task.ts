import { onScopeDispose, readonly, ref } from 'vue'

/** Resolves after the given time, or rejects as soon as the signal aborts. */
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

/** Runs one cancellable async job at a time. Beginning a job aborts the one before, and leaving the screen aborts the last. */
export function useTask() {
  let running = new AbortController()
  const isRunning = ref(false)

  function stop() {
    running.abort()
    isRunning.value = false
  }
  function begin(work: (signal: AbortSignal) => Promise<unknown>) {
    stop()
    const { signal } = (running = new AbortController())
    isRunning.value = true
    work(signal)
      .catch((error: unknown) => {
        if (!signal.aborted) throw error
      })
      .finally(() => {
        if (running.signal === signal) isRunning.value = false
      })
  }
  onScopeDispose(stop)
  return { begin, stop, isRunning: readonly(isRunning) }
}
export type Task = ReturnType<typeof useTask>
