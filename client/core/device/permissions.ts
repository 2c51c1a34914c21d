import { appAnswer } from './appAnswer'

type Permission = 'storage' | 'record_audio'

/** Requests a permission from the Android app. Returns false outside the app, and throws if the permission is denied. */
async function requestPermission(kind: Permission): Promise<boolean> {
  const bridge = window.AndroidBridge
  if (!bridge?.requestPermission) return false
  // A person reads the question, so it has no time limit.
  const isGranted = await appAnswer(
    'permCallback',
    (callback) => bridge.requestPermission!(kind, callback),
    (granted: unknown) => ['1', 'true'].includes(String(granted)),
  )
  if (!isGranted) throw new Error('Permission denied')
  return true
}

export const requestStoragePermission = () => requestPermission('storage')
export const requestRecordAudioPermission = () => requestPermission('record_audio')
