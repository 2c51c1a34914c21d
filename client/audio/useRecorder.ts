/*
 * Takes a recording through the steps held in `state`: request the microphone, count down, record,
 * and measure time and level on each frame until the task's signal aborts. Pausing, resuming,
 * reading and stopping work on the microphone that `start` has opened, so they need a start that
 * got that far.
 */
import { proxyRefs, ref } from 'vue'
import { notifyError } from '../kit/messages'
import { useTask, wait } from '../play/task'
import { type Microphone, openMicrophone } from './microphone'
import type { Sound } from './wav'

const frame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve))

/** Records after a countdown. Whatever ends a recording, the microphone is closed with it. */
export function useRecorder({ countdownSeconds = 3, onFailure }: { countdownSeconds?: number; onFailure?(): void } = {}) {
  const task = useTask()
  const state = ref<'idle' | 'requesting' | 'counting' | 'recording' | 'paused' | 'ending'>('idle')
  /** seconds left before it records */
  const countdown = ref(0)
  /** seconds recorded */
  const seconds = ref(0)
  /** The input level, from 0 to 1. */
  const level = ref(0)
  let microphone: Microphone | undefined
  /** Ends the countdown at once. */
  let skipCountdown: (() => void) | undefined

  const start = () =>
    task.begin(async (signal) => {
      state.value = 'requesting'
      seconds.value = 0
      try {
        const opened = await openMicrophone()
        signal.addEventListener('abort', opened.close)
        // A listener added after the abort is never called, so a cancel during the permission
        // prompt needs its own check.
        if (signal.aborted) return opened.close()
        microphone = opened
      } catch (error) {
        if (signal.aborted) return
        return fail((error as Error).message)
      }
      state.value = 'counting'
      const skipped = new Promise<void>((resolve) => (skipCountdown = resolve))
      // With 3 it waits a second each at 3, 2 and 1. Once `skipped` resolves, every remaining race
      // settles at once and the count runs down to 0.
      for (countdown.value = countdownSeconds; countdown.value; countdown.value--) await Promise.race([wait(1, signal), skipped])
      try {
        await microphone.start()
      } catch (error) {
        return fail(`录音启动失败：${(error as Error).message}`)
      }
      // A cancel while the microphone was starting has already set `idle`, which the next line
      // must not overwrite.
      signal.throwIfAborted()
      state.value = 'recording'
      await measure(microphone, signal)
    })

  function fail(message: string) {
    // Comes first so that `onFailure` finds the state reset and may start again.
    cancel()
    notifyError(message)
    onFailure?.()
  }

  async function measure({ level: loudness }: Microphone, signal: AbortSignal) {
    let last = performance.now()
    while (!signal.aborted) {
      const now = await frame()
      // A frame's timestamp can lie before the first `performance.now()`, hence the lower bound of
      // 0. `last` also advances during a pause, so paused time is not counted.
      if (state.value === 'recording') seconds.value += Math.max(0, now - last) / 1000
      level.value = state.value === 'recording' ? loudness() : 0
      last = now
    }
  }

  function pause() {
    microphone!.pause()
    state.value = 'paused'
  }
  function resume() {
    microphone!.resume()
    state.value = 'recording'
  }
  function cancel() {
    state.value = 'idle'
    countdown.value = level.value = 0
    task.stop()
  }
  /** Returns what has been recorded so far. */
  const read = () => microphone!.read()
  /** Ends the recording and returns it, or undefined if it was cancelled meanwhile. */
  async function stop(): Promise<Sound | undefined> {
    state.value = 'ending'
    // A cancel during the wait below changes the state. The result is then dropped, and `finally`
    // leaves alone whatever has begun since.
    const isCurrent = () => state.value === 'ending'
    try {
      const recorded = await microphone!.stop()
      return isCurrent() ? recorded : undefined
    } finally {
      if (isCurrent()) cancel()
    }
  }
  return proxyRefs({
    state,
    countdown,
    seconds,
    level,
    start,
    // Looks the function up at call time, because each start sets a new one.
    skipCountdown: () => skipCountdown?.(),
    pause,
    resume,
    read,
    stop,
    cancel,
  })
}
