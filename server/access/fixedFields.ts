import type { Row, Table } from '../db/store'
import { refuse } from '../http/endpoint'

/** Refuses a change to fields that the caller may not set. Forms send them as they were loaded, or empty. */
export function checkUnchanged<F extends Row>(table: Table<F>, stored: F, body: object, fixed: readonly (keyof F)[]) {
  const filled = Object.entries(body).filter(([, value]) => value !== '' && value !== null)
  const sent = table.fields(Object.fromEntries(filled), fixed)
  const changed = Object.keys(sent).find((field) => sent[field] !== stored[field])
  if (changed) refuse('这一项不能修改！', changed)
}
