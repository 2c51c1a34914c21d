import { loadRouteLocation, type Router } from 'vue-router'
import { sysNodes } from '../../records/sys'
import { sysOptions } from '../kit/sysOptions'

// What lesson files need from the server is loaded early, because the server may be unreachable later.

export function preloadScreens(router: Router) {
  for (const screen of ['/offlinefile', '/showlessonread', '/showlessonreme', '/dict', '/itemdesign'])
    void loadRouteLocation(router.resolve(screen))
  void import('../settings/PlaySetting.vue')
  void import('../whiteboard/WhiteBoard.vue')
}

export function preloadOptions() {
  const { lessonTypes, feeKinds, pageTypes, fonts, lineStyles, speechLanguages } = sysNodes
  for (const node of [lessonTypes, feeKinds, pageTypes, fonts, lineStyles, speechLanguages]) sysOptions(node)
}
