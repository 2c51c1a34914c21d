/** Returns a function that runs at most `maxRunning` tasks at once. Further tasks wait in a queue, urgent ones in front. */
export function limitConcurrency(maxRunning: number) {
  let running = 0
  const [urgent, others]: (() => void)[][] = [[], []]
  return async function limited<T>(work: () => Promise<T>, isUrgent = false): Promise<T> {
    if (running < maxRunning) running++
    else await new Promise<void>((resume) => (isUrgent ? urgent : others)!.push(resume))
    try {
      return await work()
    } finally {
      const resume = urgent!.shift() ?? others!.shift()
      if (resume) resume()
      else running--
    }
  }
}
