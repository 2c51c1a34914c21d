// Handlers for tables whose rows administrators edit as they are, and that no other record refers to.
import type { Row, Store, Table } from '../db/store'
import { type Call, done, refuse } from './endpoint'
import { idsOf, type Keys } from './values'

/** Inserts a row, under its own ID if it has one. */
export function insertRow<F extends Row>(table: Table<F>, form: Partial<F>) {
  if (form.ID && table.isTaken(Number(form.ID))) refuse('ID已存在！', 'ID')
  return done('', { id: table.insert(form) })
}

/** Updates the row `id0`, and renumbers it if the form has another ID. */
export const updateRow = <F extends Row>(store: Store, table: Table<F>, id0: number, form: Partial<F>) =>
  store.transaction(() => {
    if (!table.update(id0, form)) refuse('记录不存在！')
    return table.renumber(id0, Number(form.ID) || id0) ? done() : refuse('ID已存在！', 'ID')
  })

/** Returns the IDs of a delete request: a list, or one `id`. */
export const idsToDelete = ({ body }: Call) => idsOf(Array.isArray(body) ? body : (body as Keys<'id'>).id)

/** Returns a handler that deletes the rows that a request names. */
export const deleteRows =
  <F extends Row>(table: Table<F>) =>
  (call: Call) =>
    done(`已删除${table.remove(idsToDelete(call))}条记录！`)
