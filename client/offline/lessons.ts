import { shallowRef } from 'vue'
import type { FileLesson, FileItem } from '../../records/lessonFile'
import { toFieldValue, type ServerReply } from '../../records/record'
import { isReported } from '../core/api/http'

/**
 * The lessons of the files that are open, as lesson files hold them, in the order of their list. A content field holds the
 * address of a file in this page's memory. All of it is here until the page is loaded anew: only saving it to a file keeps it.
 */
export const lessons = shallowRef<readonly FileLesson[]>([])

/** What the list shows of a lesson has changed. */
export const relist = () => (lessons.value = [...lessons.value])

export function refuse(reason: string): never {
  throw new Error(reason)
}

/** A write, answered as the server answers it: with the reason where it can't be done. */
export const writes =
  <Given extends unknown[], More extends object>(work: (...given: Given) => More | void | Promise<More | void>) =>
  async (...given: Given) => {
    try {
      return { code: 0, ...(await work(...given)) } as ServerReply & Partial<More>
    } catch (error) {
      if (isReported(error)) throw error
      return { code: 1, msg: (error as Error).message } as ServerReply & Partial<More>
    }
  }

export const newID = () => 1_000_000 + Math.floor(Math.random() * 999_000_000)

export const lessonOf = (id: unknown) => lessons.value.find(({ ID }) => ID === Number(id)) ?? refuse('课程不存在！')

/** Pages and questions with their elements and answers, each before its own. */
export const partsOf = (pages: readonly FileItem[]) => pages.flatMap((page) => [page, ...page.itemvs])
export const allParts = () => lessons.value.flatMap(({ itemvs }) => partsOf(itemvs))

export const partOf = (id: unknown) => allParts().find(({ ID }) => ID === Number(id)) ?? refuse('没有找到页面或题目！')

/** Where a part stands: among the pages of its lesson, or the elements of its page. */
export const siblingsOf = ({ Lid, Pid }: Pick<FileItem, 'Lid' | 'Pid'>) => (Pid ? partOf(Pid) : lessonOf(Lid)).itemvs

/** Writes the fields that a body names into a record, but never gives it another ID. */
export function write(record: object, body: object, blank: object) {
  const given = body as Record<string, unknown>
  for (const [field, empty] of Object.entries(blank)) {
    const value = given[field.toLowerCase()]
    if (field !== 'ID' && value !== undefined) Object.assign(record, { [field]: toFieldValue(empty, value) })
  }
}

const bySeq = (a: FileItem, b: FileItem) => a.Seq - b.Seq
const number = (parts: FileItem[]) => parts.forEach((part, i) => (part.Seq = 10 * (i + 1)))

/** Numbers a lesson's pages, and on every page the elements of each use, 10, 20, 30 in their order. */
export function numberAnew(lesson: FileLesson) {
  number((lesson.itemvs = lesson.itemvs.toSorted(bySeq)))
  for (const page of lesson.itemvs) {
    page.itemvs = page.itemvs.toSorted(bySeq)
    for (const use of new Set(page.itemvs.map(({ Static }) => Static))) number(page.itemvs.filter(({ Static }) => Static === use))
  }
}
