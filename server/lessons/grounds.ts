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

/** Notes where elements stand, and returns a function that lets their copies be what they are on their new page. */
export function adaptCopies(context: ServerContext, ids: readonly number[]) {
  const { items } = context.tables
  const elements = items.where({ ID: ids }).filter(({ Pid }) => Pid)
  const grounds = items.where({ ID: elements.map(({ Pid }) => Pid) }).map((page) => {
    const from = elements.filter(({ Pid }) => Pid === page.ID).map(({ ID }) => ID)
    return { ground: groundOfPage(context, page), from }
  })
  return (newIDs: ReadonlyMap<number, number>) => {
    for (const { ground, from } of grounds) {
      const copies = from.flatMap((id) => newIDs.get(id) ?? [])
      const page = items.get(items.get(copies[0] ?? 0)?.Pid ?? 0)
      if (page) adapt(context, page, ground, copies)
    }
  }
}
