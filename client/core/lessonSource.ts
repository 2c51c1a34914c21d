import { inject, type InjectionKey, provide, shallowRef } from 'vue'
import type { RouteLocation } from 'vue-router'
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

/** Returns whether a screen was opened from the list of lesson files. */
export const showsLessonFile = ({ query }: Pick<RouteLocation, 'query'>) => query.from === 'offlinefile'

const onScreen = shallowRef<LessonSource>(serverLessons)

/** Sets the source of the lesson on screen, which follows from the address alone. */
export const followRoute = (route: RouteLocation) => (onScreen.value = (showsLessonFile(route) && lessonFiles) || serverLessons)

/** Returns the source of the lesson on screen, for commands outside of its screen. */
export const sourceOnScreen = () => onScreen.value

const key: InjectionKey<LessonSource> = Symbol('lessons')

/** Sets the source for dialogs about other lessons than the one on screen, as in the list of lesson files. */
export const provideLessonSource = (source: LessonSource) => provide(key, source)

/** Returns the source of the lesson that a screen or dialog works with. */
export const useLessonSource = (): LessonSource => inject(key, sourceOnScreen, true)
