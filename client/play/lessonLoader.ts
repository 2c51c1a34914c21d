import { isAxiosError } from 'axios'
import { reactive } from 'vue'
import { Refused } from '../core/api/http'
import { useTask } from './task'

interface LoaderOptions {
  /** Fetches the lesson and shows it. The signal aborts when another lesson is opened or the screen is left. */
  load(lessonId: number, signal: AbortSignal): Promise<unknown>
  /** Goes back to the screen that opened this one. */
  leave(lessonId: number): unknown
}

/**
 * Loads a lesson for a screen. When the server refuses it the screen is left; after any other failure `failed` is set,
 * so that `LessonLoading` offers a retry. Players use it through `useOpenLesson`.
 */
export function useLessonLoader({ load, leave }: LoaderOptions) {
  const task = useTask()
  /** `lessonId` is the lesson that was last requested; another one may still be on screen. */
  const loader = reactive({ lessonId: 0, failed: false, isCutOff: false, open, retry })

  function open(lessonId: number): void {
    loader.lessonId = lessonId
    loader.failed = false
    task.begin(async (signal) => {
      try {
        await load(lessonId, signal)
      } catch (error) {
        if (signal.aborted) return
        if (error instanceof Refused) return leave(lessonId)
        loader.failed = true
        loader.isCutOff = isAxiosError(error)
        throw error
      }
    })
  }

  function retry(): void {
    open(loader.lessonId)
  }

  return loader
}
export type LessonLoader = ReturnType<typeof useLessonLoader>
