import { elementsOf, type Item } from '../../records/item'
import type { Item0 } from '../../records/item0'
import { linkAfter } from '../../records/pageLinks'
import type { ServerContext } from '../db/context'

/** Returns the IDs of a lesson's pages or questions in their order. */
export const pageIDs = ({ store }: ServerContext, lesson: number) =>
  store.db.prepare('SELECT ID FROM item WHERE Lid = ? AND Pid = 0 ORDER BY Seq, ID').pluck().all(lesson) as number[]

type Linked = Pick<Item0, 'ID' | 'Pid' | 'Link'>

/** Changes the page numbers to which some elements of a lesson link; see `linkAfter`. */
function relinkPages(
  { store, tables }: ServerContext,
  lesson: number,
  isMeant: (element: Linked) => boolean,
  before: readonly number[],
  after: readonly number[],
) {
  const linked = store.db.prepare(`SELECT ID, Pid, Link FROM item WHERE Lid = ? AND Pid AND Link GLOB '*[0-9]*'`)
  for (const { ID, Link } of (linked.all(lesson) as Linked[]).filter(isMeant)) {
    const link = linkAfter(Link, before, after)
    if (link !== Link) tables.items.update(ID, { Link: link })
  }
}

/** Runs a change of lessons' pages. Afterwards the links to page numbers lead to the same pages as before. */
export function followPages<T>(context: ServerContext, lessons: readonly number[], change: () => T): T {
  const pagesBefore = lessons.map((lesson) => pageIDs(context, lesson))
  const result = change()
  for (const [i, lesson] of lessons.entries()) {
    const [before, after] = [pagesBefore[i]!, pageIDs(context, lesson)]
    const stood = new Set(before)
    if (before.join() !== after.join()) relinkPages(context, lesson, ({ Pid }) => stood.has(Pid), before, after)
  }
  return result
}

/**
 * Lets copies of pages and elements link to the copies of the pages that came with them, or to pages of the same lesson.
 * `sourcePages` are those of the lesson that they were copied from, and `newIDs` has the copies by their originals.
 */
export function relinkCopies(
  context: ServerContext,
  lesson: number,
  sourcePages: readonly number[],
  newIDs: ReadonlyMap<number, number>,
) {
  const before = sourcePages.map((id) => newIDs.get(id) ?? id)
  const copies = new Set(newIDs.values())
  relinkPages(context, lesson, ({ ID }) => copies.has(ID), before, pageIDs(context, lesson))
}

/**
 * Returns the pages of a lesson that `select` leaves, with their links to page numbers leading to the same pages as before.
 * A link to a page that was left out is removed.
 */
export function withPageLinks(pages: readonly Item[], select: (pages: Item[]) => Item[]): Item[] {
  const selected = select([...pages])
  if (selected.length === pages.length) return selected
  const [before, after] = [pages, selected].map((list) => list.map(({ ID }) => ID)) as [number[], number[]]
  for (const element of selected.flatMap(elementsOf)) element.Link = linkAfter(element.Link, before, after, '')
  return selected
}
