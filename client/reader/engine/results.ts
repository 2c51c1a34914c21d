import { computed, reactive, watch } from 'vue'
import { elementsOf, type Item } from '../../../records/item'
import {
  type Drawings,
  drawingsOf,
  givenAnswers,
  listDrawings,
  noAnswers,
  type Readresult,
  type Result,
  shownPages,
  shownWords,
} from '../../../records/result'
import { isDone, pick, type ServerReply } from '../../../records/record'
import type { Background } from '../../core/api/http'
import { newKey } from '../../core/api/writeKeys'
import { common } from '../../core/common'
import { dateYMDFormat, parseTime } from '../../core/dates'
import type { LessonSource } from '../../core/lessonSource'
import { copyUnsaved, settleWork } from '../../core/unsaved'
import { notifyWarning } from '../../kit/messages'
import { isSettled, notifyResultSaved } from '../../play/savedMessage'
import { finishDrawing, haveStamps, haveUnmerged } from './drawings'
import { answersToKeep, hasAnswersOn, putAnswers } from './givenAnswers'
import { turnAllPanes } from './linkedPanes'
import { reading, setAnswers } from './reading'

/** A result as it was when it was put on screen, or last saved from there. */
type Opened = Pick<Result, 'ID' | 'Userid' | 'Title' | 'Cdate'>

/**
 * The saved results of the lesson on screen, for all panes, and the one that the progress comes from. Only a result that is
 * restored is loaded with its pictures. `student` is the name of somebody else whose results they are.
 */
export const savedResults = reactive({ results: [] as Result[], opened: undefined as Opened | undefined, student: '' })
export const resultTitle = computed(() => savedResults.opened?.Title ?? '')

/** A guest has no records of his own: he goes on with those of the lesson file. */
export const isOwn = ({ Userid }: Pick<Opened, 'Userid'>) => !common.userID || Userid === common.userID

/**
 * The title under which progress is saved unless the user chooses another, so that a child who can't write only has to confirm.
 * What a teacher corrects is kept among his own results, and named after the student.
 */
export function titleToSave() {
  const { opened, student } = savedResults
  const title = opened?.Title || parseTime(new Date(), 'M月D日 HH:mm')!
  return !opened || !isOwn(opened) ? `${student} ${title}`.trim() : title
}

/** Whose record is on screen and of which day, as its label and the name of its file say it. */
export const openedRecord = computed(() => {
  const { opened, student } = savedResults
  if (!opened) return undefined
  // A lesson file doesn't name the people whose records it has.
  const name = student || (opened.Userid === common.userID ? common.realName : '')
  const parts = { 姓名: name, 课程: reading.lesson?.Title, 时间: parseTime(opened.Cdate, 'YYYY-MM-DD HH:mm') }
  const label = Object.entries(parts).flatMap(([key, value]) => (value ? `${key}：${value}` : []))
  return { label: label.join('　'), fileName: [name, dateYMDFormat(opened.Cdate)].join(' ').trim() }
})

/** Clears the list for another lesson, so that the old results are gone even if the new list fails to load. */
export const clearResults = (student = '') => Object.assign(savedResults, { results: [], opened: undefined, student })

const lessonPages = () => (reading.lesson?.itemvs ?? []).map(({ ID }) => ID)

/** Returns a function that tells whether something was answered, written or drawn on a page. */
function workOnPages(answers = answersToKeep()) {
  const written = new Set(reading.result.map(({ id }) => id))
  const hasAnswers = hasAnswersOn(answers)
  return (page: Item) =>
    !!reading.handpic[page.ID] || (page.itemvhands ?? []).some((area) => written.has(area.ID)) || hasAnswers(page)
}

/** Returns what the child had before him, in the form in which a result stores it. */
export function whatWasShown(answers = answersToKeep()) {
  const isWorked = workOnPages(answers)
  const pages = reading.lesson!.itemvs!.filter((page) => isWorked(page) || reading.getstars.includes(page.ID))
  const parts = pages.flatMap((page) => [page, ...elementsOf(page)])
  const words = Object.fromEntries(parts.map(({ ID, Title }) => [ID, reading.words[ID] ?? Title]))
  return JSON.stringify({ ...reading.shown, words, answers })
}

/** Returns the child's progress in the form in which a result stores it. */
function progressToSave({ answers, getstars }: Pick<ReturnType<typeof noteProgress>, 'answers' | 'getstars'>) {
  const { handpic, Pages } = listDrawings(reading.handpic, lessonPages())
  const progress: Readresult = {
    scale: common.scale,
    stars: getstars,
    result: reading.result,
    handpic,
    positionleft: reading.positionLeft,
    positiontop: reading.positionTop,
    heightscale: common.heightscale / 100,
  }
  return { result: JSON.stringify(progress), pages: Pages, shown: whatWasShown(answers) }
}

const writings = (result: Readresult['result']): Drawings => Object.fromEntries(result.map(({ id, pic }) => [id, pic]))
const differ = (now: Drawings, saved: Drawings) =>
  Object.keys({ ...now, ...saved }).some((id) => (now[Number(id)] ?? '') !== (saved[Number(id)] ?? ''))

/** Names what a result would keep and no result holds yet, '' if there is nothing. */
export function unsavedProgress() {
  const { getstars, result, handpic, saved } = reading
  const newStars = getstars.filter((id) => !saved.getstars.includes(id))
  const showsStar = ({ ID, itemvstars = [] }: Item) => itemvstars.length > 0 && newStars.includes(ID)
  return [
    newStars.length > 0 && reading.lesson!.itemvs!.some(showsStar) && '得的星星',
    (newStars.length > 0 || JSON.stringify(answersToKeep()) !== JSON.stringify(saved.answers)) && '答的题',
    differ(writings(result), writings(saved.result)) && '写的',
    (haveUnmerged() || haveStamps() || differ(handpic, saved.handpic)) && '画的',
  ]
    .filter(Boolean)
    .join('、')
}

/** Returns a plain copy of what a result keeps. */
export const noteProgress = () => ({
  getstars: [...reading.getstars],
  answers: answersToKeep(),
  result: reading.result.map((entry) => ({ ...entry })),
  handpic: { ...reading.handpic },
})

/** Shows the pages as they were when they were worked on, with the answers. */
export function showAsWorkedOn(record: Pick<Result, 'Shown'>) {
  Object.assign(reading, { shown: shownPages(record), words: shownWords(record) })
  putAnswers(givenAnswers(record))
  // An answer that was added since comes last, so that the others keep their places.
  for (const { ID, itemvs = [] } of reading.lesson?.itemvs ?? [])
    if (reading.shown[ID]) reading.shuffled.set(ID, [...reading.shown[ID].order, ...itemvs.map((answer) => answer.ID)])
  turnAllPanes()
}

function parse(text: string): Partial<Readresult> {
  try {
    return JSON.parse(text) ?? {}
  } catch {
    return {} // A damaged result restores nothing.
  }
}

/** The page height that a result brought, in percent, and the user's own, which returns with the next lesson. */
let pageHeight: { restored: number; own: number } | undefined
watch(
  () => reading.lesson?.ID,
  () => {
    // The user may have chosen another height meanwhile.
    if (common.heightscale === pageHeight?.restored) common.heightscale = pageHeight.own
    pageHeight = undefined
  },
)

/** Takes the answers from the pages. Those that follow belong to a record of their own. */
function clearAnswers() {
  setAnswers([])
  Object.assign(reading, { round: Symbol('round'), saveKey: newKey() })
  reading.saved.answers = noAnswers
  savedResults.opened = undefined
}

/** Begins a round of the lesson. The stars stay, and were saved or given up with the round before. */
export function beginRound() {
  clearAnswers()
  reading.saved.getstars = [...reading.getstars]
}

/** Puts a saved result on screen; without one it clears the drawings and the answers, and leaves stars and writing. */
function restoreProgress(saved?: Result) {
  clearAnswers()
  reading.handpic = {}
  reading.saved.handpic = {}
  showAsWorkedOn(saved ?? { Shown: '' })
  savedResults.opened = saved && pick(saved, ['ID', 'Userid', 'Title', 'Cdate'])
  if (!saved) return
  const progress = parse(saved.Result)
  const { scale, heightscale, stars, result, positionleft, positiontop } = progress
  common.scale = scale ?? common.scale
  if (heightscale) {
    pageHeight = { restored: Math.round(heightscale * 100), own: pageHeight?.own ?? common.heightscale }
    common.heightscale = pageHeight.restored
  }
  reading.getstars = stars ?? reading.getstars
  reading.result = result ?? []
  reading.handpic = drawingsOf(progress, saved.Pages, lessonPages())
  reading.positionLeft = positionleft ?? 0
  reading.positionTop = positiontop ?? 0
  reading.saved = noteProgress()
}

/** Returns the numbers of the pages that were worked on. */
export function workedPages(): number[] {
  const isWorked = workOnPages()
  return reading.lesson!.itemvs!.flatMap((page, i) => (isWorked(page) ? i + 1 : []))
}

/** Returns the functions that list, save and delete the results of one user in one lesson. */
export function createResultStore(source: LessonSource, userid: number, lessonid: number) {
  async function getResults(config?: Background) {
    const results = userid ? await source.getResultList({ userid, lessonid, id: 0 }, config) : []
    // A film may have gone on meanwhile.
    if (reading.lesson?.ID === lessonid) savedResults.results = results
  }

  /** Restores the progress of a saved result, or none with an ID of 0. */
  async function restore(id: number) {
    const found = id ? await source.getResultList({ userid, lessonid, id }) : []
    if (reading.lesson?.ID !== lessonid) return
    const saved = found.find(({ ID }) => ID === id)
    if (id && !saved) {
      savedResults.results = found
      return notifyWarning('这条记录已经被删除了。')
    }
    restoreProgress(saved)
  }

  /**
   * Saves the progress, shows the outcome, and returns whether all is stored. The progress counts as unsaved until the server has
   * confirmed it, and so does what is written meanwhile. It replaces `chosen`, or else the user's own record on screen, if that has
   * the title.
   */
  async function save(title: string, chosen?: Opened): Promise<boolean> {
    // The lesson may be played anew while the writing is still being merged, or while the record is sent.
    const { round, saveKey: savekey } = reading
    const isOnScreen = () => reading.round === round
    const { answers, getstars } = noteProgress()
    const { student, opened } = savedResults
    finishDrawing()
    const isComplete = await settleWork('screen')
    const sent = { ...noteProgress(), answers, getstars }
    const before = chosen ?? (opened && isOwn(opened) ? opened : undefined)
    const replaced = before && { id: before.ID, cdate: before.Cdate }
    const work = { userid: common.userID, lessonid, title, savekey }
    const reply = await source.insertResult({ ...work, ...replaced, ...progressToSave(sent) })
    const { id, title: Title = title, cdate: Cdate = null } = reply
    if (isOnScreen()) reading.saveKey = newKey()
    if (isSettled(reply) && isOnScreen()) reading.saved = sent
    if (isDone(reply)) {
      if (isOnScreen()) savedResults.opened = { ID: id!, Userid: common.userID, Title, Cdate }
      void copyUnsaved()
      void getResults({ background: true })
    }
    if (isDone(reply) && !isComplete) return notifyResultSaved({ code: 1, msg: '有些笔迹没有存上，其余的已经保存。' })
    const isRenamed = Title !== title
    return notifyResultSaved(reply, student ? `它在您自己的“查看成绩”里，叫“${Title}”。` : isRenamed ? `它叫“${Title}”。` : '')
  }

  async function remove(): Promise<ServerReply> {
    const reply = await source.deleteResult(savedResults.opened!.ID)
    if (!isDone(reply)) return reply
    savedResults.opened = undefined
    await getResults()
    return reply
  }

  return { getResults, restore, save, remove }
}
export type ResultStore = ReturnType<typeof createResultStore>
