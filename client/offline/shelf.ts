import { lessonTypes } from '../../records/lesson'
import type { FileLesson } from '../../records/lessonFile'
import { withSpinner } from '../core/api/http'
import { ask, notifyError } from '../kit/messages'
import { askFileName, askToInclude, type saveLessonFile } from '../lessons/exportFile'
import { forgetMedia, packLessons } from './files'
import { lessons } from './lessons'

/** Puts the list in a new order, or other lessons into it. Their places are numbered 10, 20, 30. */
function list(listed: readonly FileLesson[]) {
  const gone = lessons.value.filter((lesson) => !listed.includes(lesson))
  listed.forEach((lesson, i) => (lesson.Seq = 10 * (i + 1)))
  lessons.value = listed
  forgetMedia(gone)
}

/** How lessons were when a file last held them. Their place in the list is none of its business. */
const held = new WeakMap<FileLesson, string>()
const contentOf = (lesson: FileLesson) => JSON.stringify({ ...lesson, Seq: 0 })
const remember = (stored: readonly FileLesson[]) => stored.forEach((lesson) => held.set(lesson, contentOf(lesson)))
// The browser asks before it forgets what no file holds.
addEventListener('beforeunload', (event) => {
  if (lessons.value.some((lesson) => held.get(lesson) !== contentOf(lesson))) event.preventDefault()
})

/** Lessons that were opened stand behind the others, or in their place. */
export function addLessons(added: readonly FileLesson[], replacing: boolean) {
  list(replacing ? added : [...lessons.value, ...added])
  remember(added)
}
export const removeLessons = (removed: readonly FileLesson[]) => list(lessons.value.filter((lesson) => !removed.includes(lesson)))

/** Changes places with the lesson before, or behind. */
export function move(lesson: FileLesson, by: 1 | -1) {
  const from = lessons.value.indexOf(lesson)
  const other = lessons.value[from + by]
  if (other) list(lessons.value.with(from, other).with(from + by, lesson))
}

/** Whether other files may take the place of the open ones, which loses what was changed and not saved. */
export const mayReplace = async () =>
  !lessons.value.length || (await ask('现在打开的课程会被替换，没有保存的改动会丢失，请确认！')) === 'yes'

/** The lessons as their file is to hold them, with what was done in them or without. Answers nothing when that was left open. */
async function withRecords(taken: readonly FileLesson[]) {
  const hasRecords = ({ Type, results }: FileLesson) => Type === lessonTypes.combined && results.length > 0
  if (!taken.some(hasRecords)) return taken
  const wanted = await askToInclude('学习记录', '请选择是否同时下载课程的学习记录？')
  if (wanted === undefined) return undefined
  return wanted ? taken : taken.map((lesson) => (hasRecords(lesson) ? { ...lesson, results: [] } : lesson))
}

/** Writes lessons into one file and hands it on: to be kept on this device, or shared from it. */
export async function takeLessons(taken: readonly FileLesson[], hand: typeof saveLessonFile) {
  const name = await askFileName(taken[0]!.Title + (taken.length > 1 ? ' 等' : ''))
  const chosen = name && (await withRecords(taken))
  if (!chosen) return
  const file = await withSpinner(packLessons(chosen)).catch(({ message }) => notifyError(`文件保存失败: ${message}`))
  if (file && (await hand(file, name))) remember(taken)
}
