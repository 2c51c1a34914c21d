import type { Database } from 'better-sqlite3'
import { item0Shown } from '../../records/item0'
import { lessonShown } from '../../records/lesson'
import type { House } from '../app'
import { type Row, Table } from '../store'

/**
 * The driver builds a row field by field, which for a hundred fields takes longer than all else. Here a compiled literal
 * makes it, with room for what replies add: lessons are read, shown and sent in half the time.
 */
function wide<F extends Row>({ store }: House, { name, blank }: Table<F>, shown: object): Table<F> {
  const added = Object.entries(shown).map(([field, value]) => `${field}:${JSON.stringify(value)}`)
  let build: ((values: unknown) => unknown) | undefined
  const prepare = (sql: string) => {
    const statement = store.db.prepare(sql).raw()
    const read = statement.columns().map((column, i) => `${column.name}:v[${i}]`)
    // oxlint-disable-next-line no-new-func -- made of the names of our own fields
    build ??= new Function('v', `return {${[...read, ...added].join()}}`) as (values: unknown) => unknown
    return { all: (values: object) => statement.all(values).map((row) => build!(row)) }
  }
  return new Table({ prepare } as unknown as Database, name, blank)
}

const open = (house: House) => ({
  lessons: wide(house, house.tables.lessons, lessonShown),
  items: wide(house, house.tables.items, item0Shown),
})
const opened = new WeakMap<House, ReturnType<typeof open>>()

/** Lessons and items to be shown, by `where` and `search`. */
export function wideTables(house: House) {
  const tables = opened.get(house) ?? open(house)
  opened.set(house, tables)
  return tables
}
