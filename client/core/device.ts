import { watch } from 'vue'
import { common } from './common'
import { rootWindow } from './rootWindow'

// The Android app turns its screen with the pages.
watch(
  () => rootWindow.Orient,
  (orient) => common.client === 1 && window.AndroidBridge?.setScreenOrientation?.(orient),
)

/** The orientation for a lesson: the user's preference, else the lesson's own, else the one last chosen in a player. */
export const orientFor = (lesson: { Orient: number }) => common.orient1 || lesson.Orient || common.orient

/** The orientation button. What is chosen in a player and what is chosen outside one are kept apart. */
export function turn() {
  rootWindow.Orient = rootWindow.Orient === 1 ? 2 : 1
  common[common.showLesson || common.showRecord ? 'orient' : 'orient0'] = rootWindow.Orient
}

/** The screen stays on while a child only listens. */
export const keepScreenOn = () => window.AndroidBridge?.keepScreenOn?.(true)
