type Permission = 'storage' | 'record_audio'

/**
 * Requests a permission from the Android app, which replies by calling a global function. Returns false outside the app,
 * and throws if the permission is denied.
 */
function requestPermission(kind: Permission): Promise<boolean> {
  const bridge = window.AndroidBridge
  if (!bridge?.requestPermission) return Promise.resolve(false)
  return new Promise((resolve, reject) => {
    const callback = `permCallback_${Date.now()}`
    const globals = window as unknown as Record<string, unknown>
    globals[callback] = (granted: unknown) => {
      delete globals[callback]
      if (['1', 'true'].includes(String(granted))) resolve(true)
      else reject(new Error('Permission denied'))
    }
    bridge.requestPermission!(kind, callback)
  })
}

export const requestStoragePermission = () => requestPermission('storage')
export const requestRecordAudioPermission = () => requestPermission('record_audio')
