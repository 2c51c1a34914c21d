import { shallowRef, watch } from 'vue'
import { common } from './common'

interface UsersetRequest {
  /** opens the speech tab with this text to try */
  speechText?: string
}

/** The latest request to open the user settings. The window loads the dialog at the first one. */
export const usersetRequest = shallowRef<UsersetRequest>()

watch(
  () => common.userID,
  () => (usersetRequest.value = undefined),
)

export function showUserset(request: UsersetRequest = {}) {
  usersetRequest.value = { ...request }
}
