import { onScopeDispose, watch } from 'vue'
import { orientations } from '../../../records/lesson'
import { common } from '../common'
import { rootWindow } from '../rootWindow'

// The Android app turns its screen with the pages.
watch(
  () => rootWindow.Orient,
  (orient) => window.AndroidBridge?.setScreenOrientation?.(orient),
)

/** Switches between landscape and portrait. The choice is remembered separately inside and outside players. */
export function toggleOrientation() {
  rootWindow.Orient = rootWindow.Orient === orientations.landscape ? orientations.portrait : orientations.landscape
  common[common.showLesson || common.showRecord ? 'orient' : 'orient0'] = rootWindow.Orient
}

/**
 * Keeps the screen on while a player is mounted, and sets the orientation for each lesson: the user's preference, else the
 * lesson's, else the last one used in a player.
 */
export function useDevice(lesson: () => { ID: number; Orient: number } | null | undefined) {
  watch(
    [() => lesson()?.Orient, () => lesson()?.ID],
    ([lessonOrient]) => {
      if (lessonOrient !== undefined) rootWindow.Orient = common.orient1 || lessonOrient || common.orient
    },
    { immediate: true },
  )
  window.AndroidBridge?.keepScreenOn?.(true)
  onScopeDispose(() => {
    rootWindow.Orient = common.orient0
    window.AndroidBridge?.keepScreenOn?.(false)
  })
}
