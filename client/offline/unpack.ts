/* oxlint-disable import/default -- Vite inlines this worker, so it also runs without the server */
import type { UnpackMessage } from './unpackWorker'
import UnpackWorker from './unpackWorker?worker&inline'

/**
 * Parses a lesson file in a worker, and returns what `accept` makes of its JSON, in which the content fields hold object URLs.
 * If reading fails or `accept` throws, the URLs are revoked. Errors have a message for the user.
 */
export async function unpack<Result>(file: Blob, accept: (json: unknown) => Result): Promise<Result> {
  const worker = new UnpackWorker()
  const urls: string[] = []
  try {
    const { json, places } = await new Promise<Extract<UnpackMessage, { kind: 'done' }>>((resolve, reject) => {
      worker.addEventListener('message', ({ data }: MessageEvent<UnpackMessage>) => {
        if (data.kind === 'blob') urls.push(URL.createObjectURL(data.blob))
        else if (data.kind === 'bytes') urls.push(URL.createObjectURL(new Blob([data.buffer], { type: data.type })))
        else if (data.kind === 'done') resolve(data)
        else reject(new Error(data.reason))
      })
      worker.addEventListener('error', () => reject(new Error('课件文件已损坏，无法读取！')))
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a worker has none
      worker.postMessage(file)
    })
    for (const [i, { record, field }] of places.entries()) record[field] = urls[i]
    const result = accept(json)
    // The caller renders the result in a task of its own, since both together make a noticeable pause.
    await new Promise((resolve) => setTimeout(resolve))
    return result
  } catch (failure) {
    for (const url of urls) URL.revokeObjectURL(url)
    throw failure
  } finally {
    worker.terminate()
  }
}
