import type { Item } from '../../records/item'
import { changesOnPage, type Ground, groundOf } from '../../records/pageChange'
import type { ServerContext } from '../db/context'
import { itemsForReply } from './replies'

type Page = Pick<Item, 'ID' | 'Lid' | 'Type' | 'Bgheight' | 'Bgfixed'>

const groundOfPage = ({ tables }: ServerContext, page: Page) => groundOf(tables.lessons.get(page.Lid)?.Type ?? 0, page)

/** Lets elements be what they are on their page: all of it, which was `from` before, or the `arrivals` that stood on `from`. */
function adapt(context: ServerContext, page: Page, from: Ground, arrivals?: readonly number[]) {
  const { items } = context.tables
  const to = groundOfPage(context, page)
  if (!arrivals && from.judged === to.judged && from.placed === to.placed) return
  const elements = itemsForReply(context, items.where({ Pid: page.ID }))
  const isMeant = ({ ID }: { ID: number }) => !arrivals || arrivals.includes(ID)
  const others = arrivals && elements.filter((element) => !isMeant(element))
  for (const [{ ID }, changes] of changesOnPage(elements.filter(isMeant), from, to, page, others)) items.update(ID, changes)
}

/** Runs a change of pages or their lesson. Afterwards their elements are what they are on pages of that kind. */
export function adaptPages<T>(context: ServerContext, pages: readonly Page[], change: () => T): T {
  const before = pages.map((page) => groundOfPage(context, page))
  const result = change()
  for (const [i, { ID }] of pages.entries()) {
    const page = context.tables.items.get(ID)
    if (page) adapt(context, page, before[i]!)
  }
  return result
}

/** Returns the kind of a page, or of the page that an element stands on. */
export function groundOfItem(context: ServerContext, id: number): Ground {
  const { items } = context.tables
  const item = items.get(id) ?? items.blank
  return groundOfPage(context, items.get(item.Pid) ?? item)
}

/** Lets a page, or elements, that came from a page of the kind `from` be what they are where they are now. */
export function adaptArrivals(context: ServerContext, ids: readonly number[], from: Ground) {
  const { items } = context.tables
  const item = items.get(ids[0] ?? 0)
  if (item?.Pid) adapt(context, items.get(item.Pid)!, from, ids)
  else if (item) adapt(context, item, from)
}

/** Notes where pages or elements come from, and returns a function that lets their copies be what they are where they are now. */
export function adaptCopies(context: ServerContext, ids: readonly number[]) {
  const { items } = context.tables
  const byPage = new Map<number, number[]>()
  for (const { ID, Pid } of items.where({ ID: ids })) byPage.set(Pid || ID, [...(byPage.get(Pid || ID) ?? []), ID])
  const origins = items.where({ ID: [...byPage.keys()] }).map((page) => [page.ID, groundOfPage(context, page)] as const)
  return (newIDs: ReadonlyMap<number, number>) => {
    for (const [page, ground] of origins)
      adaptArrivals(
        context,
        byPage.get(page)!.flatMap((id) => newIDs.get(id) ?? []),
        ground,
      )
  }
}
