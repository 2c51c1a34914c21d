/* oxlint-disable import/default -- Vite inlines this worker, so it also runs without the server */
import type { JsonPiece } from '../../records/jsonPieces'
import { JsonJoiner } from '../../records/jsonWithMedia'
import { isRecord } from '../../records/lessonFile'
import { Explained } from '../core/Explained'
import { nextTask } from '../core/timeSlices'
import type { UnpackedBatch } from './unpackWorker'
import GunzipWorker from './gunzipWorker?worker&inline'
import UnpackWorker from './unpackWorker?worker&inline'

const ascii = new TextDecoder()

/** A lesson nests its records four deep. Thousands of levels could be opened, but neither walked through nor saved. */
const maxDepth = 100

function isTooDeep({ depth, text }: JsonPiece<number>, value: unknown) {
  if (depth > maxDepth) return true
  if (text.split('[', maxDepth + 1).length <= maxDepth) return false
  let level = [value].filter(isRecord)
  for (let i = 0; i < maxDepth; i++) level = level.flatMap((part) => Object.values(part as object).filter(isRecord))
  return level.length > 0
}

const damaged = () => new Explained('课件文件已损坏，无法读取！')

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
  // Unzipping takes as long as parsing, so a second worker does it at the same time.
  const [gunzip, worker] = [new GunzipWorker(), new UnpackWorker()]
  const objectUrls: string[] = []
  const urls: string[] = []
  const joiner = new JsonJoiner((index: number) => urls[index]!)

  try {
    const json = await new Promise((resolve, reject) => {
      worker.addEventListener('message', ({ data: { media, pieces, dataUrls } }: MessageEvent<UnpackedBatch>) => {
        try {
          // Thousands of short texts would take longer to decode than a long one.
          const text = ascii.decode(dataUrls)
          if (dataUrls) worker.postMessage(dataUrls.buffer, [dataUrls.buffer])
          let start = 0
          for (const medium of media) {
            if (medium instanceof Blob) {
              objectUrls.push(URL.createObjectURL(medium))
              urls.push(objectUrls.at(-1)!)
            } else {
              urls.push(text.slice(start, medium))
              start = medium
            }
          }
          for (const piece of pieces) {
            const value = joiner.add(piece)
            if (isTooDeep(piece, value)) throw damaged()
            if (piece.depth < 0) resolve(value)
            else onRecord?.(value as object, piece.depth)
          }
        } catch (failure) {
          reject(failure instanceof SyntaxError ? damaged() : failure)
        }
      })
      for (const each of [gunzip, worker]) each.addEventListener('error', () => reject(damaged()))
      const { port1, port2 } = new MessageChannel()
      gunzip.postMessage(file, [port1])
      worker.postMessage(null, [port2])
    })
    const result = await accept(json)
    // The caller renders the result in a task of its own, since both together make a noticeable pause.
    await nextTask()
    return result
  } catch (failure) {
    for (const url of objectUrls) URL.revokeObjectURL(url)
    throw failure
  } finally {
    gunzip.terminate()
    worker.terminate()
  }
}
