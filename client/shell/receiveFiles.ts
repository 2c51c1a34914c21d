import { watch } from 'vue'
import { isNavigationFailure, NavigationFailureType, type Router } from 'vue-router'
import { common } from '../core/common'
import { canOpenFiles, handedOver } from '../core/device/handedOver'
import { haveOpendialog } from '../core/rootWindow'
import { notifyInfo } from '../kit/messages'

const listPath = '/offlinefile'

const announce = (when: string) => notifyInfo(`收到了课件文件，${when}打开。`)

/**
 * Receives the files that the Android app is opened with, and goes to the list of lesson files, which opens them. They wait
 * while a dialog is open, and on a screen that the user didn't want to leave for them.
 */
export function receiveFiles(router: Router) {
  let hasStayed = false

  async function goToList() {
    if (!canOpenFiles.value || hasStayed) return
    // The back key doesn't lead into the lesson that was left.
    const failure = await router[common.showLesson ? 'replace' : 'push'](listPath)
    hasStayed = isNavigationFailure(failure, NavigationFailureType.aborted)
    if (hasStayed) announce('离开这里时')
  }

  addEventListener('fileReceived', (event) => {
    const { filePath } = (event as CustomEvent<{ filePath: string }>).detail
    if (!handedOver.includes(filePath)) handedOver.push(filePath)
    if (haveOpendialog()) announce('关闭对话框后')
    hasStayed = false
    void goToList()
  })
  watch(canOpenFiles, goToList, { immediate: true })
  router.afterEach((_, from, failure) => {
    // The list itself may have sent the user away to sign in.
    if (failure || from.path === listPath) return
    hasStayed = false
    void goToList()
  })
}
