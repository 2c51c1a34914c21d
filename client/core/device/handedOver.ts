import { ref, shallowReactive, watch } from 'vue'
import { pending } from '../api/send'
import { haveOpendialog } from '../rootWindow'

const key = 'pendingFilePath'

/**
 * The paths of files that the Android app was opened with, until they are read. They outlast the page, which a phone may end
 * while the app is in the background.
 */
export const handedOver = shallowReactive((localStorage.getItem(key) ?? '').split('\n').filter(Boolean))

export const keepHandedOver = () => localStorage.setItem(key, handedOver.join('\n'))
watch(handedOver, keepHandedOver, { flush: 'sync' })

export const fileName = (path: string) => path.split('/').pop()!

/** One dialog may follow another, and a save the last one. */
const calmMs = 300

/** True while files wait and nothing is in their way: no dialog, and nothing that the user waits for. */
export const canOpenFiles = ref(false)
let calm: ReturnType<typeof setTimeout>
watch(
  () => handedOver.length > 0 && !haveOpendialog() && !pending.requests,
  (isFree) => {
    clearTimeout(calm)
    if (isFree) calm = setTimeout(() => (canOpenFiles.value = true), calmMs)
    else canOpenFiles.value = false
  },
  { immediate: true },
)
