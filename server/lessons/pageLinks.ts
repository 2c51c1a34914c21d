import { elementsOf, type Item } from '../../records/item'

/**
 * Returns where an element's link leads for somebody who gets only some pages of its lesson. All pages and his are given as IDs in
 * their order. A page number follows its page, and a link to a page that he doesn't get is removed.
 */
export function linkAmong(Link: string, all: readonly number[], his: readonly number[]) {
  const page = /^\s*\d+\s*$/.test(Link) ? all[Number(Link) - 1] : undefined
  return page === undefined ? Link : String(his.indexOf(page) + 1 || '')
}

/**
 * Returns the pages of a lesson that `select` leaves, with their links to page numbers; see `linkAmong`.
 */
export function withPageLinks(pages: readonly Item[], select: (pages: Item[]) => Item[]): Item[] {
  const selected = select([...pages])
  if (selected.length === pages.length) return selected
  const [before, after] = [pages, selected].map((list) => list.map(({ ID }) => ID)) as [number[], number[]]
  for (const element of selected.flatMap(elementsOf)) element.Link = linkAmong(element.Link, before, after)
  return selected
}
