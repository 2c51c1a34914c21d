import { elementsOf, type Item } from '../../records/item'
import { clamp } from '../../records/clamp'

/**
 * Returns the pages of a lesson that `select` leaves, with their links to page numbers leading to the same pages as before.
 * A link to a page that was left out is removed.
 */
export function withPageLinks(pages: readonly Item[], select: (pages: Item[]) => Item[]): Item[] {
  const selected = select([...pages])
  if (selected.length === pages.length) return selected
  for (const element of selected.flatMap(elementsOf)) {
    if (!/^\s*\d+\s*$/.test(element.Link)) continue
    const target = pages[clamp(Number(element.Link), 1, pages.length) - 1]!
    element.Link = String(selected.indexOf(target) + 1 || '')
  }
  return selected
}
