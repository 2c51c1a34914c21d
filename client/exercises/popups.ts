import type { Item } from '../../records/item'
import { displays, type Item0 } from '../../records/item0'
import { type Lesson, lessonTypes } from '../../records/lesson'
import { fillBlank, hasBlank, withoutBrackets } from '../play/blank'
import { answersToFind } from './answers'

/** What the answer popup shows. */
export interface Popup {
  /** They are shown and read aloud one after the other. */
  entries: readonly (Item | Item0)[]
  /** see `displays` */
  display: number
  /** True shows the smiling face, false the crying one. */
  isRight?: boolean
  /** The question whose own read-along colours apply, if it has any. */
  question?: Item
  /** Seconds that an entry stays after it is read; by default the time of the step or play settings. */
  staySeconds?: number
  /** It shows a sentence that was just filled in. The reading goes on, and it closes even while automatic play is off. */
  isFilled?: boolean
  /** The popup shares the screen with a keyboard. */
  withKeyboard?: boolean
  /** These sound effects play when it opens, and when its last entry is over. */
  openingSound?: string
  closingSound?: string
}

/** Returns a popup with a single sentence and no note. */
export const sentencePopup = (record: Item | Item0, Title: string, Aufilename = record.Aufilename): Popup => ({
  entries: [{ ...record, Title, Content: '', Aufilename }],
  display: displays.text,
})

/** Returns a question's or statement's title with the right answer in its blank. */
export const solvedTitle = ({ Title, Content }: Item | Item0) => (Content ? fillBlank(Title, Content) : Title)

/** Returns the popup that reveals a fill-in question. Its answer's sound is heard in place of the question's. */
function solutionPopup(question: Item): Popup {
  if (!question.Content || !hasBlank(question.Title)) return sentencePopup(question, question.Title)
  const { Aufilename, Aufilename0 } = question
  const popup = sentencePopup(question, withoutBrackets(solvedTitle(question)), Aufilename0 ? '' : Aufilename)
  return { ...popup, openingSound: Aufilename0 }
}

/** Returns the popup that presents a question: its right answers, or the question itself if it has none. */
export function questionPopup(lesson: Lesson, question: Item): Popup {
  if (lesson.Type === lessonTypes.fillIn) return solutionPopup(question)
  const { Lheight6, Indent6, Aufilename0: closingSound } = question
  const titleOf = ({ Title }: Item0) => (lesson.Type === lessonTypes.relations ? withoutBrackets(Title) : Title)
  const entries = answersToFind(lesson.Type, question).map((answer) => ({ ...answer, Title: titleOf(answer), Lheight6, Indent6 }))
  return entries.length
    ? { entries, display: lesson.Txtpic0, closingSound }
    : { entries: [question], display: lesson.Txtpic, closingSound }
}

/** Returns a popup whose first entry has the line height, the indent and the read-along lead of its question. */
export function withLayoutOf({ Lheight, Indent, Pointspeed }: Item, popup: Popup): Popup {
  return { ...popup, entries: popup.entries.with(0, { ...popup.entries[0]!, Lheight, Indent, Pointspeed }) }
}
