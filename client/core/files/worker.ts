/** Runs one task in a worker, returns the message that it posts, and terminates it. Rejects with the worker's error event. */
export const runWorker = <Result>(worker: Worker, task: unknown, transfer: Transferable[] = []): Promise<Result> =>
  new Promise<Result>((resolve, reject) => {
    worker.addEventListener('message', ({ data }) => resolve(data))
    worker.addEventListener('error', reject)
    worker.postMessage(task, transfer)
  }).finally(() => worker.terminate())

/** Compresses a file of any size as a stream in a worker, so that the page stays responsive. */
export const gzip = (file: Blob) =>
  runWorker<Blob>(new Worker(new URL('./gzipWorker.ts', import.meta.url), { type: 'module' }), file)
