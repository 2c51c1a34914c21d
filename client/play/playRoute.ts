import { lessonTypes } from '../../records/lesson'

/** The player of each lesson type. A type without one is shown to its author, and offered to nobody for playing. */
const players: Partial<Record<number, string>> = {
  [lessonTypes.combined]: '/showlessonread',
  [lessonTypes.pages]: '/showlessonread',
}

/** The address that plays a lesson, if it can be played. `query` tells the player who opened it, and where to come back to. */
export function playRoute(lesson: { ID: number; Type: number }, query: Record<string, string>): string | undefined {
  const player = players[lesson.Type]
  return player && `${player}?${new URLSearchParams({ lid: String(lesson.ID), ...query })}`
}
