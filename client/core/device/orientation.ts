import { onScopeDispose, ref, watch } from 'vue'
import { orientations } from '../../../records/lesson'
import { common } from '../common'
import { rootWindow } from '../rootWindow'

const isPlaying = ref(false)

// The Android app turns its screen with the pages, and keeps it on while a lesson plays. It outlives the page, which a sign-out
// loads anew, so it also hears the state at each start.
watch(
  () => rootWindow.Orient,
  (orient) => window.AndroidBridge?.setScreenOrientation?.(orient),
  { immediate: true },
)
watch(isPlaying, (playing) => window.AndroidBridge?.keepScreenOn?.(playing), { immediate: true })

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
  isPlaying.value = true
  onScopeDispose(() => {
    rootWindow.Orient = common.orient0
    isPlaying.value = false
  })
}
