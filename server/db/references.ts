import type { Database } from 'better-sqlite3'

/** What a column refers to: records of another table by their IDs, or files of the media folder by their names. */
export interface Reference {
  /** the other table, '' for files */
  to: string
  rule: 'diesWith' | 'forgets' | 'outlives' | 'owns' | 'namesFile'
  /** an SQL condition on the row; where it doesn't hold, the column means something else */
  when?: string
  /** the column holds a comma list of IDs */
  isList?: boolean
}

type Options = Pick<Reference, 'when' | 'isList'>
const withRule =
  (rule: Reference['rule']) =>
  (to: string, options: Options = {}): Reference => ({ to, rule, ...options })

/** The row is deleted with the other record. */
export const diesWith = withRule('diesWith')
/** The column becomes 0 when the other record is deleted, and a list loses its ID. */
export const forgets = withRule('forgets')
/** The row keeps the ID of a deleted record, as a trace or because the record can't be deleted before the row. */
export const outlives = withRule('outlives')
/** The other record was made for this row, and is deleted with it. */
export const owns = withRule('owns')
/** The column holds the name of a file, which stays for as long as any record names it. */
export const namesFile = withRule('namesFile')('')

/** A reference with the table and the column that it stands in. */
export type Column = Reference & { table: string; column: string }

/** Selects from a column whether it names the record `@id`. */
export const namesRecordSql = ({ table, column, when = 'true', isList }: Column) =>
  `SELECT 1 FROM "${table}" WHERE ${isList ? `instr(',' || "${column}" || ',', ',' || @id || ',')` : `"${column}" = @id`} AND (${when})`

/**
 * Creates triggers that keep references right: deleting a record takes along what dies with it, and a new ID is followed by
 * every reference. The triggers belong to the connection, so each start makes them from the tables as they are now.
 * `release` is called within the transaction with a file's name when a record stops naming it.
 */
export function enforceReferences(db: Database, columns: readonly Column[], release: (name: string) => void) {
  db.function('release_file', (name) => release(name as string))
  // An element dies with its page in the same table.
  db.pragma('recursive_triggers = ON')
  const onDelete = new Map<string, string[]>()
  const onRenumber = new Map<string, string[]>()
  const add = (triggers: Map<string, string[]>, table: string, statement: string) =>
    triggers.set(table, [...(triggers.get(table) ?? []), `${statement};`])

  for (const { table, column, to, rule, when = 'true', isList } of columns) {
    const field = `"${column}"`
    const list = `',' || ${field} || ','`
    const isReferring = isList ? `instr(${list}, ',' || OLD.ID || ',')` : `${field} = OLD.ID`
    const set = (value: string, inList: string) =>
      `UPDATE "${table}" SET ${field} = ${isList ? `trim(replace(${list}, ',' || OLD.ID || ',', ${inList}), ',')` : value}
        WHERE ${isReferring} AND (${when})`
    if (rule === 'namesFile') {
      const releaseOld = `SELECT release_file(OLD.${field})`
      add(onDelete, table, `${releaseOld} WHERE OLD.${field} <> ''`)
      db.exec(`CREATE TEMP TRIGGER "release_${table}_${column}" AFTER UPDATE OF ${field} ON "${table}"
        WHEN OLD.${field} NOT IN ('', NEW.${field}) BEGIN ${releaseOld}; END`)
      continue
    }
    if (rule === 'owns') add(onDelete, table, `DELETE FROM "${to}" WHERE ID = OLD.${field}`)
    if (rule === 'diesWith') add(onDelete, to, `DELETE FROM "${table}" WHERE ${isReferring} AND (${when})`)
    if (rule === 'forgets') add(onDelete, to, set('0', `','`))
    add(onRenumber, to, set('NEW.ID', `',' || NEW.ID || ','`))
  }
  for (const [table, statements] of onDelete)
    db.exec(`CREATE TEMP TRIGGER "delete_${table}" AFTER DELETE ON "${table}" BEGIN ${statements.join('\n')} END`)
  for (const [table, statements] of onRenumber)
    db.exec(`CREATE TEMP TRIGGER "renumber_${table}" AFTER UPDATE OF ID ON "${table}" BEGIN ${statements.join('\n')} END`)
}
