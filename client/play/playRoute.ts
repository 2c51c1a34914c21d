import { type LessonType, lessonTypes } from '../../records/lesson'
import type { PlayerName } from '../core/rootWindow'

/** The screen that plays each type of lesson. */
export const players: Record<LessonType, PlayerName> = {
  [lessonTypes.steps]: 'showlessonreme',
  [lessonTypes.fillIn]: 'showlessoncalc',
  [lessonTypes.sorting]: 'showlessonsort',
  [lessonTypes.relations]: 'showlessonrela',
  [lessonTypes.writing]: 'dict',
  [lessonTypes.combined]: 'showlessonread',
  [lessonTypes.pages]: 'showlessonread',
}

/**
 * Returns the route that plays a lesson. `query` names the opener and its list state. A lesson of an unknown type is shown to
 * its author, and offered to nobody for playing.
 */
export function playRoute(lesson: { ID: number; Type: number }, query: Record<string, string>): string | undefined {
  const player = players[lesson.Type as LessonType] as PlayerName | undefined
  return player && `/${player}?${new URLSearchParams({ lid: String(lesson.ID), ...query })}`
}
