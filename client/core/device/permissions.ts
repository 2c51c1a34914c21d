type Kind = 'storage' | 'record_audio'

/**
 * Asks the Android app. It answers by calling a global function whose name it is given.
 * Answers false where there is no app to ask; a refusal throws.
 */
function requestPermission(kind: Kind): Promise<boolean> {
  const bridge = window.AndroidBridge
  if (!bridge?.requestPermission) return Promise.resolve(false)
  return new Promise((resolve, reject) => {
    const callback = `permCallback_${Date.now()}`
    const answers = window as unknown as Record<string, unknown>
    answers[callback] = (granted: unknown) => {
      delete answers[callback]
      if (['1', 'true'].includes(String(granted))) resolve(true)
      else reject(new Error('Permission denied'))
    }
    bridge.requestPermission!(kind, callback)
  })
}

export const requestStoragePermission = () => requestPermission('storage')
export const requestRecordAudioPermission = () => requestPermission('record_audio')
