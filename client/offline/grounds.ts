import type { FileItem } from '../../records/lessonFile'
import { changesOnPage, type Ground, groundOf } from '../../records/pageChange'
import { itemOf, lessonOf } from './store'

const groundOfPage = (page: FileItem) => groundOf(lessonOf(page.Lid).Type, page)
/** Returns the kind of a page, or of the page that an element stands on. */
export const groundOfItem = (item: FileItem) => groundOfPage(item.Pid ? itemOf(item.Pid) : item)

/** Lets elements be what they are on their page: all of it, which was `from` before, or the `arrivals` that stood on `from`. */
function adapt(page: FileItem, from: Ground, arrivals?: readonly FileItem[]) {
  const others = arrivals && page.itemvs.filter((element) => !arrivals.includes(element))
  for (const [element, changes] of changesOnPage(arrivals ?? page.itemvs, from, groundOfPage(page), page, others))
    Object.assign(element, changes)
}

/** Runs a change of pages or their lesson. Afterwards their elements are what they are on pages of that kind. */
export function adaptPages(pages: readonly FileItem[], change: () => unknown) {
  const before = pages.map(groundOfPage)
  change()
  for (const [i, page] of pages.entries()) adapt(page, before[i]!)
}

/** Lets pages, or elements of one page, be what they are where they are now. They came from pages of the kinds `from`. */
export function adaptArrivals(arrivals: readonly FileItem[], from: readonly Ground[]) {
  const page = arrivals[0]?.Pid
  if (page) adapt(itemOf(page), from[0]!, arrivals)
  else for (const [i, arrival] of arrivals.entries()) adapt(arrival, from[i]!)
}
