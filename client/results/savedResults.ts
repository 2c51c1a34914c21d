import { type Item, itemReplyFields, newElement, newPage } from '../../records/item'
import { item0ReplyFields, type Item0 } from '../../records/item0'
import type { Lesson } from '../../records/lesson'
import { mediaKinds } from '../../records/media'
import type { AskedAnswer, AskedQuestion, Mistakes, Result, Stepresult } from '../../records/result'

/** Returns the entries of a saved record, or undefined if its text is damaged. The server stores it unread. */
export function parseStepresults(text: string): Stepresult[] | undefined {
  try {
    return (JSON.parse(text) as Partial<Stepresult>[]).map(({ id, c, t, sf, wf }) => ({
      id: Number(id),
      c: Number(c) || 0,
      t: Number(t) || 0,
      sf: String(sf ?? ''),
      wf: String(wf ?? ''),
    }))
  } catch {
    return undefined
  }
}

const blankQuestion: Item = { ...newPage, ...itemReplyFields }
const blankAnswer: Item0 = { ...newElement, ...item0ReplyFields }

/** The app has the server's address before the names of files, a browser hasn't. */
const fileName = (url = '') => String(url).split('/').at(-1)

/** Returns a question or an answer as the student saw it. What it has got since, a picture or a sound, would mislead. */
function asAsked<R extends Item | Item0>(asked: Partial<AskedAnswer>, today: R | undefined, blank: R): R {
  const { ID, Seq, Title, Content, Correct, Picfilename } = { ...blankAnswer, ...asked }
  const texts = { Title: String(Title), Content: String(Content) }
  const hasSameWords = today?.Title === texts.Title && today.Content === texts.Content
  return {
    ...(today ?? blank),
    ...texts,
    ID: Number(ID),
    Seq: Number(Seq),
    ...('Correct' in asked && { Correct: Number(Correct) }),
    ...(!hasSameWords && { Aufilename: '', Aufilename0: '' }),
    ...((!today || fileName(today.Picfilename) !== fileName(Picfilename)) && { Pictype: mediaKinds.none, Picfilename: '' }),
  }
}

/** Returns the objects of a list that may hold anything: it comes from the student's device. */
const objectsIn = <T extends object>(list: readonly T[] | undefined) =>
  Array.isArray(list) ? (list as readonly T[]).filter((each) => each && typeof each === 'object') : []

function askedIn({ Shown }: Pick<Result, 'Shown'>): Partial<AskedQuestion>[] {
  try {
    return objectsIn(JSON.parse(Shown || '[]'))
  } catch {
    return []
  }
}

/** Returns the wrong answers that a record holds. */
export const mistakesIn = (record: Pick<Result, 'Shown'>): Mistakes =>
  new Map(askedIn(record).map(({ ID, mistakes }) => [Number(ID), Array.isArray(mistakes) ? mistakes.map(String) : []]))

/** Returns the questions that a student got, with the words that he saw. A damaged record shows today's. */
export function questionsOf({ itemvs = [] }: Lesson, record: Pick<Result, 'Shown'>): readonly Item[] {
  const asked = askedIn(record)
  if (!asked.length) return itemvs
  const today = new Map(itemvs.map((question) => [question.ID, question]))
  return asked.map((question) => {
    const now = today.get(Number(question.ID))
    const answers = new Map(now?.itemvs?.map((answer) => [answer.ID, answer]))
    const asAskedThen = (answer: AskedAnswer) => asAsked(answer, answers.get(Number(answer.ID)), blankAnswer)
    return { ...asAsked(question, now, blankQuestion), itemvs: objectsIn(question.itemvs).map(asAskedThen) }
  })
}

/** Returns the first record of each lesson, in their order. */
export function firstOfEachLesson<R extends { Lessonid: number }>(records: readonly R[]): R[] {
  const seen = new Set<number>()
  return records.filter(({ Lessonid }) => !seen.has(Lessonid) && seen.add(Lessonid))
}
