import { onScopeDispose, watch } from 'vue'
import { common } from '../common'
import { rootWindow } from '../rootWindow'

// The Android app turns its screen with the pages.
watch(
  () => rootWindow.Orient,
  (orient) => window.AndroidBridge?.setScreenOrientation?.(orient),
)

/** The orientation button. What is chosen in a player and what is chosen outside one are kept apart. */
export function turn() {
  rootWindow.Orient = rootWindow.Orient === 1 ? 2 : 1
  common[common.showLesson || common.showRecord ? 'orient' : 'orient0'] = rootWindow.Orient
}

/**
 * The device follows the lesson that a player shows, and is given back when the player leaves: it stays lit, and is turned
 * as the user prefers, else as the lesson asks, else as it last was in a player.
 */
export function useDevice(lesson: () => { Orient: number } | null | undefined) {
  watch(
    () => lesson()?.Orient,
    (asked) => {
      if (asked !== undefined) rootWindow.Orient = common.orient1 || asked || common.orient
    },
    { immediate: true },
  )
  window.AndroidBridge?.keepScreenOn?.(true)
  onScopeDispose(() => {
    rootWindow.Orient = common.orient0
    window.AndroidBridge?.keepScreenOn?.(false)
  })
}
