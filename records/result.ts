import type { Item } from './item'
import type { Item0 } from './item0'
import { mediaKinds } from './media'
import { pick } from './record'

/** A learning record: what a student did in a lesson, saved to be reviewed or resumed. */
export const result = {
  ID: 0,
  /** whose record it is, and who saved it */
  Userid: 0,
  Cid: 0,
  Lessonid: 0,
  /** reading records only: the student's own name for it */
  Title: '',
  /** JSON: `Readresult` of a page lesson, a list of `Stepresult` of every other */
  Result: '',
  /** comma list of the pages that `handpic` of a `Readresult` belongs to */
  Pages: '',
  /**
   * JSON: what the student had before him, which may have changed since: `ShownLesson` of a page lesson, a list of `AskedQuestion`
   * of every other
   */
  Shown: '',
  Cdate: null as string | null,
}

/** The server also keeps which save of the client's work a record holds, so that work without an answer replaces its own record. */
export interface SavedWork {
  savekey?: string
}

/** The fields that replies add: the lesson's title, type and icon. */
export const resultReplyFields = { Ltitle: '', Ltype: 0, Pictype: mediaKinds.none as number, Picfilename: '' }

export type Result = typeof result & typeof resultReplyFields

export interface Readresult {
  scale: number
  /** pages whose star has been earned */
  stars: number[]
  result: Handresult[]
  /** the annotations of the pages that `Pages` lists, each a PNG data URL, '' for none */
  handpic: (string | null)[]
  /** the zoom frame's corner, as fractions of the page's width and height */
  positionleft: number
  positiontop: number
  /** page height, 1 as designed */
  heightscale: number
}

/** The pane that a page was laid out in, in pixels. */
export interface PaneShape {
  width: number
  height: number
  scrollWidth: number
}

/** What a page looked like when it was drawn on, by its ID: the drawing marks what stood there then. */
export type ShownPages = Record<number, ShownPage>
export interface ShownPage {
  pane: PaneShape
  /** IDs of the answers of a question page, in the order in which they were shown */
  order: number[]
}

/** The words on the pages of a page lesson that the student has worked on, by the IDs of pages and elements. */
export type ShownWords = Record<number, string>

/** What an answer changed in an element: its words, its mark, or that it shows the picture of the element with the ID `picture`. */
export interface AnsweredElement {
  Title?: string
  Correct?: number
  picture?: number
}
/** What the student has answered in a page lesson, by the IDs of elements. */
export interface GivenAnswers {
  /** chosen or put in order, in that order */
  chosen: number[]
  /** filled in rightly, or matched with all partners */
  filled: number[]
  changed: [id: number, changes: AnsweredElement][]
  /** which elements each match has changed, and which ones are gone since */
  matched: [trigger: number, responses: number[]][]
  gone: number[]
}
export const noAnswers: GivenAnswers = { chosen: [], filled: [], changed: [], matched: [], gone: [] }

/** What a record of a page lesson holds in `Shown`. */
type ShownLesson = ShownPages & { words?: ShownWords; answers?: GivenAnswers }

/** A question or an answer with the words and the picture that the student saw. */
const askedFields = ['ID', 'Seq', 'Title', 'Content', 'Picfilename'] as const
export type AskedAnswer = Pick<Item0, (typeof askedFields)[number] | 'Correct'>
export type AskedQuestion = Pick<Item, (typeof askedFields)[number]> & {
  itemvs: AskedAnswer[]
  /** the wrong answers that he gave, as words */
  mistakes?: string[]
}

/** Wrong answers by the IDs of their questions. */
export type Mistakes = ReadonlyMap<number, string[]>

export const askedQuestions = (questions: readonly Item[], mistakes: Mistakes): AskedQuestion[] =>
  questions.map((question) => ({
    ...pick(question, askedFields),
    itemvs: (question.itemvs ?? []).map((answer) => pick(answer, [...askedFields, 'Correct'])),
    mistakes: mistakes.get(question.ID),
  }))

/** What was written on a writing area: the element, and its picture as a PNG data URL. */
export interface Handresult {
  id: number
  pic: string
}

export interface Stepresult {
  /** the question */
  id: number
  /** right answers, and answers in all, over every step */
  c: number
  t: number
  /** the last reading as a WAV data URL, the last writing as a PNG data URL, '' for none */
  sf: string
  wf: string
}

/** The annotations of a page lesson by the IDs of their pages. */
export type Drawings = Record<number, string>

/** Returns the drawings of a record. One that doesn't name their pages has them in the order of `lessonPages`. */
export function drawingsOf({ handpic }: Partial<Readresult>, Pages: string, lessonPages: readonly number[]): Drawings {
  const pages = Pages ? Pages.split(',').map(Number) : lessonPages
  return Object.fromEntries((handpic ?? []).flatMap((drawing, i) => (drawing && pages[i] ? [[pages[i], drawing]] : [])))
}

/** Lists drawings as a record stores them: the lesson's pages in their order, then those that the user no longer gets. */
export function listDrawings(drawings: Drawings, lessonPages: readonly number[]) {
  const pages = [...new Set([...lessonPages, ...Object.keys(drawings).map(Number)])]
  return { handpic: pages.map((id) => drawings[id] ?? ''), Pages: pages.join() }
}

/**
 * Returns what a learning record holds, with the IDs of its pages, questions and writing areas replaced by their new ones.
 * A record that can't be read is returned unchanged, so that it doesn't cost the user its lesson.
 */
export function remapResult({ Result = '', Pages = '', Shown = '' }: Partial<Result>, newIDs: ReadonlyMap<number, number>) {
  const pages = Pages && Pages.split(',').map((id) => newIDs.get(Number(id)) ?? 0)
  const shown = Object.entries(shownPages({ Shown })).map(([id, { pane, order }]) => [
    newIDs.get(Number(id)),
    { pane, order: order.map((answer) => newIDs.get(answer)) },
  ])
  const words = Object.entries(shownWords({ Shown })).map(([id, text]) => [newIDs.get(Number(id)), text])
  const answers = answersWithNewIDs(givenAnswers({ Shown }), newIDs)
  const parts = [
    ...shown,
    ...(words.length ? [['words', Object.fromEntries(words)]] : []),
    ...(JSON.stringify(answers) === JSON.stringify(noAnswers) ? [] : [['answers', answers]]),
  ]
  const layout = { Pages: String(pages), Shown: parts.length ? JSON.stringify(Object.fromEntries(parts)) : '' }
  try {
    return { Result: withNewIDs(JSON.parse(Result || 'null'), newIDs), ...layout }
  } catch {
    return { Result, ...layout }
  }
}

function parseShown({ Shown }: Pick<Result, 'Shown'>): ShownLesson {
  try {
    return JSON.parse(Shown || '{}') ?? {}
  } catch {
    return {}
  }
}

/** Returns how a record's pages looked, none for a damaged one. */
export function shownPages(record: Pick<Result, 'Shown'>): ShownPages {
  const pages: ShownPages = parseShown(record)
  return Object.fromEntries(Object.entries(pages).filter(([, page]) => page?.pane && Array.isArray(page.order)))
}

/** Returns the words that a record was made with, none for a damaged one. */
export const shownWords = (record: Pick<Result, 'Shown'>): ShownWords =>
  Object.fromEntries(Object.entries(parseShown(record).words ?? {}).filter(([, text]) => typeof text === 'string'))

const idsIn = (list: unknown) => (Array.isArray(list) ? list : []).filter((id): id is number => typeof id === 'number')
const pairsIn = (list: unknown) =>
  (Array.isArray(list) ? list : []).filter(
    (pair): pair is [number, unknown] => Array.isArray(pair) && typeof pair[0] === 'number',
  )

/** Returns what an answer has and nothing else: with other fields of an element, a student could put a link before his teacher. */
function answerIn(value: unknown): AnsweredElement {
  const { Title, Correct, picture } = (value ?? {}) as Record<keyof AnsweredElement, unknown>
  return {
    ...(typeof Title === 'string' && { Title }),
    ...(typeof Correct === 'number' && { Correct }),
    ...(typeof picture === 'number' && { picture }),
  }
}

/** Returns what the student has answered, nothing for a damaged record. */
export function givenAnswers(record: Pick<Result, 'Shown'>): GivenAnswers {
  const { chosen, filled, changed, matched, gone }: Partial<Record<keyof GivenAnswers, unknown>> =
    parseShown(record).answers ?? {}
  return {
    chosen: idsIn(chosen),
    filled: idsIn(filled),
    changed: pairsIn(changed).map(([id, answer]) => [id, answerIn(answer)]),
    matched: pairsIn(matched).map(([id, others]) => [id, idsIn(others)]),
    gone: idsIn(gone),
  }
}

/** Elements that are missing among the new ones drop out. */
function answersWithNewIDs(answers: GivenAnswers, newIDs: ReadonlyMap<number, number>): GivenAnswers {
  const ids = (old: readonly number[]) => old.flatMap((id) => newIDs.get(id) ?? [])
  const entries = <T>(old: readonly [number, T][], change: (value: T) => T) =>
    old.flatMap(([id, value]): [number, T][] => (newIDs.has(id) ? [[newIDs.get(id)!, change(value)]] : []))
  return {
    chosen: ids(answers.chosen),
    filled: ids(answers.filled),
    changed: entries(answers.changed, ({ picture, ...changes }) => {
      const newPicture = picture && newIDs.get(picture)
      return newPicture ? { ...changes, picture: newPicture } : changes
    }),
    matched: entries(answers.matched, ids),
    gone: ids(answers.gone),
  }
}

/** What the reply to a saved record adds: under which title it is kept, and since when. */
export interface SavedResult {
  title: string
  cdate: string
  /** The lesson was deleted, and the records of it. Nothing is left to save to. */
  isGone: boolean
}

/** Returns the title for a new record. One that is taken gets a number, since its record stays. Exercises have none. */
export function freeTitle(title: string, taken: readonly string[]) {
  if (!title) return ''
  let free = title
  for (let number = 2; taken.includes(free); number++) free = `${title}（${number}）`
  return free
}

function withNewIDs(record: Stepresult[] | Readresult | null, newIDs: ReadonlyMap<number, number>) {
  const remap = (entries: { id: number }[] = []) => entries.map((entry) => ({ ...entry, id: newIDs.get(entry.id) }))
  if (Array.isArray(record)) return JSON.stringify(remap(record))
  return JSON.stringify({ ...record, stars: record?.stars?.map((id) => newIDs.get(id)), result: remap(record?.result) })
}
