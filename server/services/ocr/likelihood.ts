import { legibleSigns } from './legibleSigns'
import { alphabet, type LineScores } from './models'

/** The entries of the alphabet that show each sign. */
const entries = new Map<string, number[]>()
for (const [index, character] of alphabet.entries()) {
  const sign = legibleSigns(character).join('')
  entries.set(sign, [...(entries.get(sign) ?? []), index])
}

/** Returns whether the model knows all characters of a text. It lacks many traditional ones. */
export const canRead = (text: string) => legibleSigns(text).every((sign) => entries.has(sign))

const leastProbability = 1e-9
const addLogs = (a: number, b: number) => (b === -Infinity ? a : Math.max(a, b) + Math.log1p(Math.exp(-Math.abs(a - b))))

/**
 * Returns the logarithm of the probability that a line shows a text: the sum over all ways to spread its signs over the columns,
 * with blank columns between them.
 */
export function logLikelihood(scores: LineScores, text: string): number {
  const signs = legibleSigns(text)
  // A blank may stand before each sign and after the last one. It is the first entry of the alphabet.
  const states = [[0], ...signs.flatMap((sign) => [entries.get(sign) ?? [], [0]])]
  let sums = states.map((_, state) => (state ? -Infinity : 0))
  for (const column of scores) {
    const before = sums
    sums = states.map((indices, state) => {
      // Two equal signs need a blank between them, or they would be one.
      const mayFollowSign = state % 2 === 1 && state > 1 && signs[(state - 1) / 2] !== signs[(state - 3) / 2]
      const ways = [before[state]!, before[state - 1] ?? -Infinity, mayFollowSign ? before[state - 2]! : -Infinity]
      const probability = Math.max(leastProbability, ...indices.map((index) => column[index]!))
      return ways.reduce(addLogs) + Math.log(probability)
    })
  }
  return sums.slice(-2).reduce(addLogs)
}
