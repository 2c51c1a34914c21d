import { ask } from '../kit/messages'

/** More words than this are only counted. */
const maxNamed = 3

/** Asks whether the answers that were made from these words change with them. */
export function askAboutAnswers(words: readonly string[]) {
  const named = words.slice(0, maxNamed).map((word) => `“${word}”`)
  const rest = words.length > maxNamed ? `等 ${words.length} 个词` : ''
  return ask(`${named.join('、')}${rest}也是答案。答案也一起更新吗？`, { yes: '一起更新', no: '只更新题目' })
}
