import { onBeforeUnmount } from 'vue'
import { useRouter } from 'vue-router'
import { common } from '../core/common'

/** Returns the IDs of the lessons that a settings screen changes together, if it was opened for several. */
export function useLessonBatch(): number[] | undefined {
  const { currentRoute } = useRouter()
  const { fullPath } = currentRoute.value
  // The batch ends before the next screen is set up, but survives a retry of this one.
  onBeforeUnmount(() => {
    if (currentRoute.value.fullPath !== fullPath) common.lessonids = null
  })
  return common.lessonids?.split(',').map(Number)
}
