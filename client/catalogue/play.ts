import { lessonTypes } from '../../records/lesson'
import { common } from '../core/common'
import type { ShownLesson } from './shelf'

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

/**
 * Whether somebody may play a lesson, as far as its record tells: guests play public ones, members free ones too. What
 * stands in a folder of his own has been given to him. The server has the last word.
 */
export function isOpen({ lesson }: ShownLesson): boolean {
  if (!lesson || common.role === 1 || (common.role && lesson.Cid === common.userID)) return true
  return lesson.Feeid === 1 || (common.role > 0 && lesson.Feeid === 0)
}
