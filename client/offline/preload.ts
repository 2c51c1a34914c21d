import { loadRouteLocation, type Router } from 'vue-router'
import { sysNodes } from '../../records/sys'
import { sysOptions } from '../kit/sysOptions'

// What lesson files need from the server is loaded early, because the server may be unreachable later.

export function preloadScreens(router: Router) {
  const screens = ['/offlinefile', '/showlessonread', '/showlessonreme', '/dict', '/itemdesign']
  // What doesn't arrive now is loaded at its first use.
  void Promise.allSettled([
    ...screens.map((screen) => loadRouteLocation(router.resolve(screen))),
    import('../designer/DesignStep.vue'),
    import('../dictionary/WriteDialog.vue'),
    import('../kit/ComboBox.vue'),
    import('../kit/RangeField.vue'),
    import('../pictures/tools/PictureTools.vue'),
    import('../reader/PageEdit.vue'),
    import('../reader/PageExport.vue'),
    import('../reader/PageInk.vue'),
    import('../reader/ZoomFrame.vue'),
    import('../settings/InkTab.vue'),
    import('../settings/PlaySetting.vue'),
    import('../whiteboard/WhiteBoard.vue'),
  ])
}

export function preloadOptions() {
  const { lessonTypes, feeKinds, pageTypes, fonts, lineStyles, speechLanguages } = sysNodes
  for (const node of [lessonTypes, feeKinds, pageTypes, fonts, lineStyles, speechLanguages]) sysOptions(node)
}
