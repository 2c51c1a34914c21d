import type { ServerContext } from '../db/context'
import { readText, storeText } from '../media/privateTexts'

/**
 * Returns what a learning record holds: megabytes of recordings and drawings, which have a file of their own. Records of earlier
 * versions and those of lesson files have it in the database, until `moveResultsToFiles` has been there.
 */
export async function resultOf(context: ServerContext, id: number): Promise<string> {
  const { Filename = '', Result = '' } = context.tables.results.get(id) ?? {}
  if (!Filename) return Result
  return readText(context, Filename).catch((error) => {
    console.error(`Learning record ${id}: ${String(error)}`)
    return ''
  })
}

/** Moves what learning records hold from the database into files, one at a time, while the server answers requests. */
export async function moveResultsToFiles(context: ServerContext) {
  const { store, tables } = context
  // Bytes need no decoding, during which requests would wait.
  const next = `SELECT ID, CAST(ifnull(Result, '') AS BLOB) AS bytes FROM result WHERE Filename = '' AND ID > ? ORDER BY ID LIMIT 1`
  for (let last = 0; store.db.open;) {
    const row = store.db.prepare(next).get(last) as { ID: number; bytes: Buffer } | undefined
    if (!row) return
    const Filename = await storeText(context, row.bytes)
    if (!store.db.open) return
    // The record may have been replaced or deleted meanwhile.
    tables.results.updateWhere({ ID: row.ID, Filename: '' }, { Filename, Result: '' })
    store.releaseFiles([Filename])
    last = row.ID
  }
}
