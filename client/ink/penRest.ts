import { computed, reactive } from 'vue'
import { inTimeSlices } from '../core/timeSlices'

/** What touches a surface that one writes on. */
const pointers = reactive(new Set<number>())
let lastLift = -Infinity

/**
 * Nothing opens, moves or changes its size by itself under a pen that writes: a surface keeps its size as long as this is true, and
 * a dialog waits for `penRested`.
 */
export const isPenDown = computed(() => pointers.size > 0)

/** Hears a press on a surface, after those who draw have heard it: what they do when the pen is lifted also comes first. */
export function holdStill({ pointerId }: PointerEvent) {
  const listening = new AbortController()
  function lift(event: PointerEvent) {
    // A mouse may be released where nobody hears of it.
    if (event.pointerId !== pointerId || event.buttons) return
    listening.abort()
    pointers.delete(pointerId)
    lastLift = performance.now()
  }
  pointers.add(pointerId)
  for (const type of ['pointerup', 'pointercancel', 'pointermove'] as const)
    addEventListener(type, lift, { signal: listening.signal })
}

/** Resolves when no pen is down, and none has been for so many milliseconds. */
export async function penRested(pause = 0) {
  const wait = () => (isPenDown.value ? Math.max(pause, 50) : lastLift + pause - performance.now())
  for (let rest = wait(); rest > 0; rest = wait()) await new Promise((resolve) => setTimeout(resolve, rest))
}

/** While a pen is down, work on the picture under it takes short turns with long rests, or a slow tablet would miss frames of writing. */
const turnMs = 4
const restMs = 100
let turnEnd = 0

/** Yields the items for a loop that may run while somebody writes. */
export async function* besidePen<Item>(items: Iterable<Item>) {
  for await (const item of inTimeSlices(items)) {
    if (isPenDown.value && performance.now() > turnEnd) {
      await new Promise((resolve) => setTimeout(resolve, restMs))
      turnEnd = performance.now() + turnMs
    }
    yield item
  }
}
