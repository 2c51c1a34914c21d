import { randomUUID } from 'node:crypto'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { workRoot } from '../db/context'

/** Runs a task with a temporary folder of its own inside the data folder, and deletes that afterwards. */
export async function inWorkFolder<T>(dataFolder: string, task: (workFolder: string) => Promise<T>): Promise<T> {
  const workFolder = join(workRoot(dataFolder), randomUUID())
  await mkdir(workFolder, { recursive: true })
  try {
    return await task(workFolder)
  } finally {
    await rm(workFolder, { recursive: true, force: true })
  }
}
