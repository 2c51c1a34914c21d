/** Has a worker do one thing, and answers what it posts. Where it fails, the reason is the error's message. */
export const runWorker = <Answer>(worker: Worker, task: unknown): Promise<Answer> =>
  new Promise<Answer>((resolve, reject) => {
    worker.addEventListener('message', ({ data }) => resolve(data))
    worker.addEventListener('error', reject)
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a worker has none
    worker.postMessage(task)
  }).finally(() => worker.terminate())

/** Compresses a file of any size: the page stays free, and never holds it in its memory. */
export const gzip = (file: Blob) =>
  runWorker<Blob>(new Worker(new URL('./gzipWorker.ts', import.meta.url), { type: 'module' }), file)
