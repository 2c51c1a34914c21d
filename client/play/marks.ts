import { answerKinds, type Item0 } from '../../records/item0'
import type { Lesson } from '../../records/lesson'
import { type Pane, panePixels } from './geometry'

export interface Mark {
  kind: 'right' | 'wrong' | 'off' | 'opened' | 'given'
  /** pixels */
  size: number
  colour: string
  /** '' for none */
  outline: string
}

/**
 * Returns the mark of an answer: ✓ or ✗ once it is read or answered, and a sign on a reading pause that is off.
 * `pageOutline`: where texts of the page have outlines, marks have them too.
 */
export function markOf(pane: Pane, lesson: Lesson, element: Item0, read: boolean, pageOutline: string): Mark | undefined {
  const { vw2px } = panePixels(pane)
  const outline = pageOutline && lesson.Fcolor0
  if (element.Correct === answerKinds.pauseOff)
    return { kind: 'off', size: vw2px(lesson.Isize1), colour: 'var(--seal)', outline: pageOutline }
  if (!read || element.Correct > answerKinds.right) return undefined
  const size = vw2px(lesson.Isize3)
  return element.Correct === answerKinds.right
    ? { kind: 'right', size, colour: lesson.Ficolor1, outline }
    : { kind: 'wrong', size, colour: lesson.Ficolor2, outline }
}
