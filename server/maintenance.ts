// What the commands for the server's machine share. They work also while the server runs.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { type ServerContext, storeFileName } from './db/context'
import { Store } from './db/store'
import { openTables } from './db/tables'
import { dataFolder as folder, exitWith } from './lifecycle'

/** Opens the data folder for one transaction. */
export function changeStore<T>(work: (context: ServerContext) => T): T {
  const file = join(folder, storeFileName)
  if (!existsSync(file)) exitWith(`${folder} 里没有数据。`)
  const store = new Store(file)
  try {
    return store.transaction(() => work({ store, tables: openTables(store), folder }))
  } finally {
    store.close()
  }
}
