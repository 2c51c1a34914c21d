import { randomUUID } from 'node:crypto'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { workRoot } from '../db/context'
import { checkRoom } from '../http/diskFull'

/** Runs a task with a temporary folder of its own inside the data folder, and deletes that afterwards. */
export async function inWorkFolder<T>(dataFolder: string, task: (workFolder: string) => Promise<T>): Promise<T> {
  const workFolder = join(workRoot(dataFolder), randomUUID())
  try {
    await mkdir(workFolder, { recursive: true })
    return await task(workFolder)
  } catch (error) {
    // A file that found no room looks damaged to whoever reads it.
    await checkRoom(dataFolder)
    throw error
  } finally {
    await rm(workFolder, { recursive: true, force: true })
  }
}
