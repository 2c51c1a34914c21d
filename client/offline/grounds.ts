import type { FileItem } from '../../records/lessonFile'
import { changesOnPage, type Ground, groundOf } from '../../records/pageChange'
import { lessonOf } from './store'

export const groundOfPage = (page: FileItem) => groundOf(lessonOf(page.Lid).Type, page)

/** Lets elements be what they are on their page: all of it, which was `from` before, or the `arrivals` that stood on `from`. */
export function adapt(page: FileItem, from: Ground, arrivals?: readonly FileItem[]) {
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
