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
