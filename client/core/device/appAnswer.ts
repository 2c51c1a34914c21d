import { withSpinner } from '../api/http'
import { unlessLeft } from '../api/send'

let lastCall = 0

/**
 * Asks something of the Android app, which answers by calling a global function of the given name, once or in pieces. `take`
 * returns the result as soon as it is complete. The app fails when it is silent for longer than `maxSilence` milliseconds, and
 * the person may stop waiting before.
 */
export async function appAnswer<Values extends unknown[], Result>(
  prefix: string,
  ask: (callback: string) => void,
  take: (...values: Values) => Result | undefined,
  maxSilence?: number,
): Promise<Result> {
  lastCall = Math.max(Date.now(), lastCall + 1)
  const callback = `${prefix}_${lastCall}`
  const globals = window as unknown as Record<string, (...values: Values) => void>
  let silence: ReturnType<typeof setTimeout> | undefined
  const answer = new Promise<Result>((resolve, reject) => {
    const noteAnswer = () => {
      clearTimeout(silence)
      if (maxSilence) silence = setTimeout(() => reject(new Error('应用没有回应！')), maxSilence)
    }
    globals[callback] = (...values) => {
      noteAnswer()
      try {
        const result = take(...values)
        if (result !== undefined) resolve(result)
      } catch (failure) {
        reject(failure)
      }
    }
    noteAnswer()
    ask(callback)
  })
  try {
    return await withSpinner(unlessLeft(answer))
  } finally {
    clearTimeout(silence)
    // Some apps answer twice, or long after nobody waits any more.
    globals[callback] = () => undefined
  }
}
