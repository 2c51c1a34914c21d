/** Compresses a file of any size: the page stays free, and never holds it in its memory. */
export function gzip(file: Blob): Promise<Blob> {
  const worker = new Worker(new URL('./gzipWorker.ts', import.meta.url), { type: 'module' })
  return new Promise<Blob>((resolve, reject) => {
    worker.addEventListener('message', ({ data }) => resolve(data))
    worker.addEventListener('error', reject)
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a worker has none
    worker.postMessage(file)
  }).finally(() => worker.terminate())
}
