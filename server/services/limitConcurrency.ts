/** Lets at most so many pieces of work run at once: the others wait for their turn, and requests that need none go on. */
export function limitConcurrency(atOnce: number) {
  let running = 0
  const waiting: (() => void)[] = []
  return async function inTurn<T>(work: () => Promise<T>): Promise<T> {
    if (running < atOnce) running++
    else await new Promise<void>((go) => waiting.push(go))
    try {
      return await work()
    } finally {
      const go = waiting.shift()
      if (go) go()
      else running--
    }
  }
}
