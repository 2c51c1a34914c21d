import type { Item } from '../../records/item'
import type { Item0 } from '../../records/item0'
import { type AnswerQuestion, fillBlank, isRight, shortNumber, withoutBrackets } from '../play/blank'
import { playAnswer } from '../play/narration'
import type { Exercise, Filling } from './exercise'
import { playVerdict } from './narrator'
import { sentencePopup } from './popups'

type Blank = (Item | Item0) & { Audiocf?: number }

/** Returns a title as the child sees it, with his filling if there is one. */
export const filledTitle = ({ Title }: Blank, filling?: Filling) =>
  withoutBrackets(filling ? fillBlank(Title, filling.text) : Title)

/**
 * Reads a sentence aloud in the popup and opens a keyboard beneath it. It returns the judged filling, if one was given. A
 * statement takes the read-along colours of its `question`.
 */
export async function askForFilling(
  exercise: Exercise,
  record: Blank,
  keyboard: AnswerQuestion,
  signal: AbortSignal,
  question?: Item,
): Promise<Filling | 'withdrawn' | 'closed'> {
  // The popup may be closed first; the keyboard stays.
  const answered = new AbortController()
  const { Staytime: staySeconds } = exercise.settings
  const popup = { ...sentencePopup(record, filledTitle(record)), question, withKeyboard: true, staySeconds }
  signal.addEventListener('abort', () => answered.abort(), { signal: answered.signal })
  exercise.showItem(popup, answered.signal).catch((error: unknown) => {
    if (!answered.signal.aborted) throw error
  })
  const value = await exercise.askForAnswer(keyboard, signal)
  answered.abort()
  signal.throwIfAborted()
  if (!value) return value === undefined ? 'closed' : 'withdrawn'
  return { text: keyboard.kind === 'number' ? shortNumber(value) : value, isRight: isRight(keyboard.kind, value, record.Content) }
}

/** Shows the filled sentence with its face and sounds, until it is tapped or its time is over. */
export function showFilling(
  { lesson, settings, showItem }: Exercise,
  record: Blank,
  filling: Filling,
  signal: AbortSignal,
  question?: Item,
) {
  const { isRight } = filling
  if (record.Audiocf !== 0) playVerdict(lesson, isRight)
  if (isRight) playAnswer(record.Aufilename0)
  const sentence = sentencePopup(record, filledTitle(record, filling))
  const looks = { isRight, question, withKeyboard: true, isFilled: true }
  return showItem({ ...sentence, ...looks, staySeconds: settings.Staytime }, signal)
}
