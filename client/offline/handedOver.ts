import { withSpinner } from '../core/api/http'
import { fileName, handedOver } from '../core/device/handedOver'
import { notifyFailure } from '../kit/messages'
import { readAndroidFile } from './androidFile'
import { readLessons } from './lessonFile'
import { addLessons, asksToReplace } from './lessonList'

const isListShown = () => location.hash.startsWith('#/offlinefile')
let isOpening = false

/** Opens the files that the Android app was opened with, one after another, while the list of lessons is shown. */
export async function openHandedOver() {
  if (isOpening) return
  isOpening = true
  while (isListShown() && handedOver.length) {
    const path = handedOver.shift()!
    try {
      const found = await withSpinner(readAndroidFile(path).then(readLessons))
      addLessons(found, await asksToReplace(fileName(path)))
    } catch (failure) {
      notifyFailure(`文件处理失败: ${fileName(path)}：${(failure as Error).message}`)(failure)
    }
  }
  isOpening = false
}
