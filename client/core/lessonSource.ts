import { inject, type InjectionKey, provide } from 'vue'
import { rootWindow } from './rootWindow'
import * as serverLessons from './serverLessons'

/**
 * Where a lesson is stored: the server, or an open lesson file that serves the same calls from memory. A source announces
 * no changes, so a caller that has written reloads the lesson.
 */
export type LessonSource = Omit<typeof serverLessons, 'mediaRecords'> & Partial<Pick<typeof serverLessons, 'mediaRecords'>>

let lessonFiles: LessonSource | undefined

/** Registers the source for lesson files when the first one is opened. */
export const openLessonFiles = (source: LessonSource) => (lessonFiles = source)
export const haveLessonFiles = () => lessonFiles !== undefined

const key: InjectionKey<LessonSource> = Symbol('lessons')

/** Sets the source for dialogs about other lessons than the one on screen, as in the list of lesson files. */
export const provideLessonSource = (source: LessonSource) => provide(key, source)

/** Returns the source of the lesson that a screen or dialog works with. */
export const useLessonSource = (): LessonSource => inject(key, (rootWindow.isOffline && lessonFiles) || serverLessons)
