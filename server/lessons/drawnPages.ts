import { elementLists, type Item, itemReplyFields, newElement, newPage } from '../../records/item'
import { item0ReplyFields } from '../../records/item0'
import type { ServerContext } from '../db/context'
import { visibleToStudent } from '../access/lessons'
import { idsOf } from '../http/values'

/** Returns the IDs of the pages that a user gets of a lesson, in their order, as a comma list. */
export function pagesFor(context: ServerContext, userid: number, lessonid: number): string {
  const { users, items } = context.tables
  const user = users.get(userid)
  const pages = items.where({ Lid: lessonid, Pid: 0 })
  return (user ? visibleToStudent(context, user, pages) : pages).map(({ ID }) => ID).join()
}

/** Returns the pages that a user had of a lesson before it was taken back: those that his results name, less the withheld ones. */
export function* formerPages({ tables }: ServerContext, Userid: number, Lessonid: number): Generator<void, number[]> {
  const withheld = new Set(tables.openings.where({ Userid, Lessonid }).flatMap(({ Itemids }) => idsOf(Itemids)))
  const pages = new Set<number>()
  for (const result of tables.results.ids({ Userid, Lessonid })) {
    for (const id of idsOf(tables.results.get(result)!.Pages)) if (!withheld.has(id)) pages.add(id)
    yield
  }
  return [...pages]
}

const numbersOf = (row: object) => Object.fromEntries(Object.entries(row).filter(([, value]) => typeof value === 'number'))

/** Returns a page with the places and sizes of its elements, on which drawings are shown, but with nothing to read, see or hear. */
export function frameOf(page: Item): Item {
  const lists = Object.values(elementLists).map((list) => {
    const elements = page[list]?.map((element) => ({ ...newElement, ...numbersOf(element), ...item0ReplyFields }))
    return [list, elements]
  })
  return { ...newPage, ...numbersOf(page), ...itemReplyFields, ...Object.fromEntries(lists) }
}
