import { loadRouteLocation, type Router } from 'vue-router'
import { sysNodes } from '../../records/sys'
import { sysOptions } from '../kit/sysOptions'

// What lesson files need from the server is loaded early, because the server may be unreachable later.

/** Loads one screen after another, players first, so that a lesson that is opened meanwhile doesn't wait for all of them. */
export async function preloadScreens(router: Router) {
  const screen = (path: string) => () => loadRouteLocation(router.resolve(path))
  const loads = [
    screen('/showlessonreme'),
    screen('/showlessonread'),
    screen('/dict'),
    screen('/offlinefile'),
    screen('/itemdesign'),
    () => import('../designer/DesignStep.vue'),
    () => import('../dictionary/WriteDialog.vue'),
    () => import('../kit/ComboBox.vue'),
    () => import('../kit/RangeField.vue'),
    () => import('../pictures/tools/PictureTools.vue'),
    () => import('../offline/PageEdit.vue'),
    () => import('../reader/PageExport.vue'),
    () => import('../reader/PageInk.vue'),
    () => import('../reader/ZoomFrame.vue'),
    () => import('../settings/InkTab.vue'),
    () => import('../settings/PlaySetting.vue'),
    () => import('../whiteboard/WhiteBoard.vue'),
  ]
  // What doesn't arrive now is loaded at its first use.
  for (const load of loads) await load().catch(() => undefined)
}

export function preloadOptions() {
  const { lessonTypes, feeKinds, pageTypes, fonts, lineStyles, speechLanguages } = sysNodes
  for (const node of [lessonTypes, feeKinds, pageTypes, fonts, lineStyles, speechLanguages]) sysOptions(node)
}
