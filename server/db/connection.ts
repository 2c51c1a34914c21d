import { chmodSync, existsSync } from 'node:fs'
import Database, { type Statement } from 'better-sqlite3'

/** Some statements are built from the fields that a request names, so their number has no limit of its own. */
const maxStatements = 1000

/**
 * Opens a database whose `prepare` reuses statements, because preparing takes longer than running most of them. Callers share
 * a statement, so they must not `bind` it, and must choose `pluck` or `raw` anew each time they prepare it. `onPrepare` is called
 * with the SQL each time.
 */
export function openDatabase(file: string, onPrepare: (sql: string) => void = () => {}): Database.Database {
  const db = new Database(file)
  // A web server may get access to the media beside the database, and never to this.
  for (const part of ['', '-wal', '-shm']) if (existsSync(file + part)) chmodSync(file + part, 0o600)
  db.pragma('journal_mode = WAL')
  db.pragma('synchronous = FULL')

  const prepare = db.prepare.bind(db)
  const statements = new Map<string, Statement>()
  db.prepare = ((sql: string) => {
    onPrepare(sql)
    const known = statements.get(sql)
    if (known && !known.busy) return known.reader ? known.pluck(false).raw(false) : known
    if (statements.size >= maxStatements) statements.clear()
    const statement = prepare(sql)
    statements.set(sql, statement)
    return statement
  }) as typeof db.prepare
  return db
}
