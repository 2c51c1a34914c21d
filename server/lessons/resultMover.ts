// The process that `moveResultsToFiles` starts, with the data folder as its argument.
import { join } from 'node:path'
import { storeFileName } from '../db/context'
import { Store } from '../db/store'
import { openTables } from '../db/tables'
import { deleteFile } from '../media/files'
import { storeText } from '../media/privateTexts'

const folder = process.argv[2]!
const store = new Store(join(folder, storeFileName), (name) => deleteFile(folder, name))
const context = { store, tables: openTables(store), folder }

// Signals to the server may reach this process too. It finishes the record in hand, and ends because the server has.
process.on('SIGINT', () => {}).on('SIGTERM', () => {})

// Bytes need no decoding.
const next = `SELECT ID, CAST(ifnull(Result, '') AS BLOB) AS bytes FROM result WHERE Filename = '' AND ID > ? ORDER BY ID LIMIT 1`
for (let last = 0; process.connected;) {
  const row = store.db.prepare(next).get(last) as { ID: number; bytes: Buffer } | undefined
  if (!row) break
  const Filename = await storeText(context, row.bytes)
  // The record may have been replaced or deleted meanwhile.
  context.tables.results.updateWhere({ ID: row.ID, Filename: '' }, { Filename, Result: '' })
  store.releaseFiles([Filename])
  last = row.ID
}
