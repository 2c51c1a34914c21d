import { lessonTypes } from '../../records/lesson'

/** The player of each lesson type. A type without one is shown to its author, and offered to nobody for playing. */
const players: Partial<Record<number, string>> = {
  [lessonTypes.steps]: '/showlessonreme',
  [lessonTypes.fillIn]: '/showlessoncalc',
  [lessonTypes.sorting]: '/showlessonsort',
  [lessonTypes.relations]: '/showlessonrela',
  [lessonTypes.writing]: '/dict',
  [lessonTypes.combined]: '/showlessonread',
  [lessonTypes.pages]: '/showlessonread',
}

/** Returns the route that plays a lesson, if its type has a player. `query` names the opener and its list state. */
export function playRoute(lesson: { ID: number; Type: number }, query: Record<string, string>): string | undefined {
  const player = players[lesson.Type]
  return player && `${player}?${new URLSearchParams({ lid: String(lesson.ID), ...query })}`
}
