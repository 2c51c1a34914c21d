import type { ElementLayout } from '../../records/boxes'
import type { Item } from '../../records/item'
import { makeRoom } from '../../records/textSizes'
import { writableFields } from '../access/lessons'
import type { ServerContext } from '../db/context'
import type { Caller } from '../http/endpoint'
import { idsOf, number } from '../http/values'
import { listOf } from './itemTree'

/** Returns the IDs in a list of changed elements, for the check of their lessons. */
export const idsInRows = (rows: unknown) => idsOf(listOf(rows).map(({ id }) => id))

/** Saves the boxes of elements. The designer may still send elements that were just deleted; they are skipped. */
export function updateLayouts(context: ServerContext, user: Caller, rows: unknown) {
  const { items } = context.tables
  for (const row of listOf(rows)) items.update(number(row.id), writableFields(user, items, row))
}

/** Makes room on pages for the texts that are to get another style, see `makeRoom`. It is called before they have it. */
export function makeRoomOnPages(
  { tables: { items, lessons } }: ServerContext,
  pages: readonly number[],
  isMeant: (element: Pick<Item, 'ID' | 'Correct'>) => boolean,
  style: Partial<ElementLayout>,
) {
  if (!('Fsize0' in style) && !('Fsize1' in style)) return
  for (const page of items.where({ ID: pages, Pid: 0 })) {
    const elements = items.where({ Pid: page.ID })
    const changes = makeRoom(lessons.get(page.Lid)!.Type, page, elements, isMeant, style)
    for (const [{ ID }, layout] of changes) items.update(ID, layout)
  }
}
