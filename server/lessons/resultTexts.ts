import { once } from 'node:events'
import type { Result } from '../../records/result'
import type { ServerContext } from '../db/context'
import { readText } from '../media/privateTexts'
import { limitConcurrency } from '../services/limitConcurrency'
import { forkScript } from '../services/workerProcess'

/**
 * Returns what a learning record holds: megabytes of recordings and drawings, and what the student had before him. Long texts have
 * files of their own. Records of earlier versions and those of lesson files have them in the database, the first of them until
 * `moveResultsToFiles` has been there.
 */
export async function textsOf(context: ServerContext, id: number): Promise<Pick<Result, 'Result' | 'Shown'>> {
  const { Filename, Result, Shownfile, Shown } = context.tables.results.get(id) ?? context.tables.results.blank
  const read = (file: string) =>
    readText(context, file).catch((error) => {
      console.error(`Learning record ${id}: ${String(error)}`)
      return ''
    })
  return { Result: Filename ? await read(Filename) : Result, Shown: Shownfile ? await read(Shownfile) : Shown }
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
