/* oxlint-disable import/default -- Vite inlines this worker, so it also runs without the server */
import type { Unpacked } from './unpackWorker'
import UnpackWorker from './unpackWorker?worker&inline'
import { runWorker } from './worker'

/**
 * Parses a file of JSON with embedded media in a worker, and leaves its content fields empty. Errors have a message for the
 * user, in which the file is called `label`, such as 课件文件.
 */
export async function unpack(file: Blob, label: string): Promise<Unpacked> {
  const result = await runWorker<Unpacked | string>(new UnpackWorker(), file).catch(() => `${label}已损坏，无法读取！`)
  if (typeof result === 'string') throw new Error(result)
  return result
}
