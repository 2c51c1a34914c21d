/** Returns a function that runs at most `maxRunning` tasks at once; further tasks wait in a queue. */
export function limitConcurrency(maxRunning: number) {
  let running = 0
  const waiting: (() => void)[] = []
  return async function limited<T>(work: () => Promise<T>): Promise<T> {
    if (running < maxRunning) running++
    else await new Promise<void>((resume) => waiting.push(resume))
    try {
      return await work()
    } finally {
      const resume = waiting.shift()
      if (resume) resume()
      else running--
    }
  }
}
