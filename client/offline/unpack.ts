/* oxlint-disable import/default -- Vite inlines this worker, so it also runs without the server */
import type { JsonPiece } from '../../records/jsonPieces'
import { JsonJoiner } from '../../records/jsonWithMedia'
import { nextTask } from '../core/timeSlices'
import type { PostedMedium } from './unpackWorker'
import UnpackWorker from './unpackWorker?worker&inline'

const damaged = () => new Error('课件文件已损坏，无法读取！')

/**
 * Parses a lesson file in a worker, and returns what `accept` makes of its JSON, in which the content fields hold object URLs
 * or data URLs. `onRecord` sees each record on its arrival, with the number of records around it. If reading or one of the
 * two fails, the object URLs are revoked. Errors have a message for the user.
 */
export async function unpack<Result>(
  file: Blob,
  accept: (json: unknown) => Promise<Result>,
  onRecord?: (record: object, depth: number) => void,
): Promise<Result> {
  const worker = new UnpackWorker()
  const urls: string[] = []
  const joiner = new JsonJoiner((medium: PostedMedium) => {
    if (typeof medium === 'string') return medium
    urls.push(URL.createObjectURL(medium instanceof Blob ? medium : new Blob([medium.bytes], { type: medium.type })))
    return urls.at(-1)!
  })

  try {
    const json = await new Promise((resolve, reject) => {
      worker.addEventListener('message', ({ data: piece }: MessageEvent<JsonPiece<PostedMedium>>) => {
        try {
          const value = joiner.add(piece)
          if (piece.depth < 0) resolve(value)
          else onRecord?.(value as object, piece.depth)
        } catch (failure) {
          reject(failure instanceof SyntaxError ? damaged() : failure)
        }
      })
      worker.addEventListener('error', () => reject(damaged()))
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a worker has none
      worker.postMessage(file)
    })
    const result = await accept(json)
    // The caller renders the result in a task of its own, since both together make a noticeable pause.
    await nextTask()
    return result
  } catch (failure) {
    for (const url of urls) URL.revokeObjectURL(url)
    throw failure
  } finally {
    worker.terminate()
  }
}
