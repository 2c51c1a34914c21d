import { markRaw, reactive, watch } from 'vue'
import { elementLists, type Item } from '../../../records/item'
import { answerKinds, isPause, type Item0 } from '../../../records/item0'
import type { Lesson } from '../../../records/lesson'
import { type Drawings, noAnswers, type Readresult, type ShownPages, type ShownWords } from '../../../records/result'
import { newKey } from '../../core/api/writeKeys'
import { common } from '../../core/common'
import type { Answers } from './answers'

const initialProgress = () => ({
  /** IDs of the elements of a page that is played in random order */
  shuffled: new Map<number, number[]>(),
  /** what the child has given in this round of the lesson. `setAnswers` replaces it. */
  answers: [] as Answers,
  /** changes with every round, and with every record that is put on screen */
  round: Symbol('round'),
  /** `Correct` of the pause marks that were switched, by their IDs */
  pauses: new Map<number, number>(),
  /** IDs of the pages that have their star */
  getstars: [] as number[],
  /** writing on handwriting areas */
  result: [] as Readresult['result'],
  /** the drawings on the pages, also on those that were withheld since */
  handpic: {} as Drawings,
  /** how the pages looked on which something was drawn */
  shown: {} as ShownPages,
  /** the words that the result on screen was made with, where the lesson may have others now */
  words: {} as ShownWords,
  /** how far the content is moved, as fractions of the page */
  positionLeft: 0,
  positionTop: 0,
  /** the zoom frame is shown */
  doscale: false,
  /** stars, answers, writing and drawings as they were last saved or restored */
  saved: { getstars: [] as number[], answers: noAnswers, result: [] as Readresult['result'], handpic: {} as Drawings },
  /** the key of its next save, until that is answered */
  saveKey: newKey(),
})

/**
 * The state that all panes share. The lesson stays as it was loaded and the child's progress is held beside it, so that
 * playing can never change the stored lesson.
 */
export const reading = reactive({ lesson: null as Lesson | null, ...initialProgress() })

/** Sets the lesson on screen, or none, and resets the child's progress. */
export function beginReading(lesson: Lesson | null) {
  Object.assign(reading, initialProgress(), { lesson: lesson && markRaw(lesson) })
}

/** Returns a page as the result on screen knows it. */
export function withWords(page: Item): Item {
  const { words } = reading
  if (!Object.keys(words).length) return page
  const worded = <T extends Pick<Item0, 'ID' | 'Title'>>(part: T): T => ({ ...part, Title: words[part.ID] ?? part.Title })
  const lists = Object.values(elementLists).map((list) => [list, page[list]?.map(worded)])
  return { ...worded(page), ...Object.fromEntries(lists) }
}

export const setAnswers = (answers: Answers) => void (reading.answers = markRaw([...answers]))

/** Returns the picture of what was written on a handwriting area, '' if nothing was. */
export const writingOn = ({ ID, Picfilename }: Pick<Item0, 'ID' | 'Picfilename'>) =>
  reading.result.find(({ id }) => id === ID)?.pic ?? Picfilename

/** Keeps the picture of what was written on a handwriting area, '' when it was taken back. */
export function keepWriting(id: number, pic: string) {
  const at = reading.result.findIndex((entry) => entry.id === id)
  reading.result.splice(at < 0 ? reading.result.length : at, 1, ...(pic ? [{ id, pic }] : []))
}

/** Returns the lesson's sound for a right or wrong answer to an element, '' for none. */
export const verdictSound = (element: Pick<Item0, 'Audiocf'>, right: boolean) =>
  Number(element.Audiocf) === 1 ? ((right ? reading.lesson?.Aufilenamec : reading.lesson?.Aufilenamef) ?? '') : ''

/** The setting switches all pause marks of the lesson, including those that were switched singly. */
watch(
  () => common.breaker,
  (on) => {
    const marks = (reading.lesson?.itemvs ?? []).flatMap(({ itemvs = [] }) => itemvs.filter(isPause))
    reading.pauses = new Map(marks.map(({ ID }) => [ID, on ? answerKinds.pauseOn : answerKinds.pauseOff]))
  },
)
