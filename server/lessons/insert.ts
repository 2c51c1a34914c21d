import type { Statement } from 'better-sqlite3'
import type { House } from '../app'
import type { Row, Table } from '../store'

export type Fields = Record<string, unknown>

interface Inserter {
  statement: Statement
  /** where each column stands among the values */
  places: Map<string, number>
}
const inserters = new WeakMap<object, Inserter>()

/** Each table has one, as preparing a statement takes longer than running it, and lessons have thousands of records. */
function inserterOf<F extends Row>({ store }: House, table: Table<F>): Inserter {
  const known = inserters.get(table)
  if (known) return known
  const columns = Object.keys(table.blank)
  const names = columns.map((column) => `"${column}"`).join()
  const statement = store.db.prepare(`INSERT INTO "${table.name}" (${names}) VALUES (${columns.map(() => '?').join()})`)
  const inserter = { statement, places: new Map(columns.map((column, place) => [column, place])) }
  inserters.set(table, inserter)
  return inserter
}

/** Makes a record of the fields given. All others are like those of another record, which is a new one if none is given. */
export function insert<F extends Row>(house: House, table: Table<F>, fields: Fields, like: Fields = table.blank): number {
  const { statement, places } = inserterOf(house, table)
  const values: unknown[] = []
  const put = (column: string, value: unknown) => {
    const place = places.get(column)
    if (place === undefined || value === undefined) return
    const fits = typeof value === typeof table.blank[column] && Math.abs(value as number) !== Infinity
    values[place] = fits ? value : table.fields({ [column]: value })[column]
  }
  for (const column of places.keys()) put(column, like[column] ?? table.blank[column])
  for (const column in fields) put(column, fields[column])
  // Only an administrator's form gives an ID; all others are the store's.
  values[places.get('ID')!] = fields.ID || null
  return Number(statement.run(values).lastInsertRowid)
}
