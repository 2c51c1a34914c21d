import { once } from 'node:events'
import type { ServerContext } from '../db/context'
import { readText } from '../media/privateTexts'
import { limitConcurrency } from '../services/limitConcurrency'
import { forkScript } from '../services/workerProcess'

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

const inTurn = limitConcurrency(1)

/**
 * Moves what learning records hold from the database into files. A process of its own does it: reading megabytes out of the
 * database blocks a thread, and a large store takes minutes.
 */
export const moveResultsToFiles = ({ tables, folder }: ServerContext) =>
  inTurn(async () => {
    if (!tables.results.ids({ Filename: '' }).length) return
    await once(forkScript(new URL('./resultMover.ts', import.meta.url), [folder]), 'exit')
  })
