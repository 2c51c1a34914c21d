import { inject, type InjectionKey, provide } from 'vue'
import { rootWindow } from './rootWindow'
import * as serverLessons from './serverLessons'

/**
 * The place where a lesson lives: the server, or a lesson file that is open and answers the same calls from memory.
 * Whoever has written reads the lesson again; no place tells anybody of changes.
 */
export type LessonSource = typeof serverLessons

let lessonFiles: LessonSource | undefined

/** Lesson files, once there is one open. */
export const openLessonFiles = (source: LessonSource) => (lessonFiles = source)
export const haveLessonFiles = () => lessonFiles !== undefined

const key: InjectionKey<LessonSource> = Symbol('lessons')

/** For dialogs about other lessons than the one on screen, such as the list of lesson files opens. */
export const provideLessonSource = (source: LessonSource) => provide(key, source)

/** Where the lesson lives that a screen or dialog works with. */
export const useLessonSource = (): LessonSource => inject(key, (rootWindow.isOffline && lessonFiles) || serverLessons)
