/** A word in Latin letters, a run of punctuation and blanks, or any other single character. */
const token = /[\p{Script=Latin}\p{M}]+(?:['’][\p{Script=Latin}\p{M}]+)*|[\p{P}\s]+|./gu
const isPause = (text: string) => /^[\p{P}\s]/u.test(text)
const isWord = (text: string) => /^\p{Script=Latin}/u.test(text)

/** Returns how long a token takes to be read aloud, a Chinese character being 1. */
function weight(text: string): number {
  if (isPause(text)) return 0.3
  return isWord(text) ? 1 + 0.2 * Math.max(0, text.length - 3) : 1
}

export interface Range {
  start: number
  end: number
}

/**
 * Returns the range of a line to underline while a text is read aloud. `index` is the line's index among the text's lines, blank
 * ones counted; `line` is how it is shown. `progress` is the fraction of the sound that was heard; below 0, before the
 * sound starts, the first word waits underlined.
 */
export function getUnderlineRange(text: string, line: string, index: number, progress: number): Range {
  const lines = text.split('\n')
  if (index < 0 || index >= lines.length) return { start: 0, end: 0 }
  lines[index] = line

  if (progress < 0) {
    const first = index === 0 ? [...line.matchAll(token)].find(([word]) => !isPause(word)) : undefined
    return first ? { start: first.index, end: first.index + first[0].length } : { start: 0, end: 0 }
  }

  const tokens = lines.map((each) => [...each.matchAll(token)])
  const whole = tokens.flat().reduce((sum, [word]) => sum + weight(word), 0)
  let read = tokens
    .slice(0, index)
    .flat()
    .reduce((sum, [word]) => sum + weight(word), 0)
  if (progress * whole <= read) return { start: 0, end: 0 }
  for (const { 0: word, index: start } of tokens[index]!) {
    read += weight(word)
    const end = start + word.length
    if (read >= progress * whole) return { start: isPause(word) ? end : start, end }
  }
  return { start: line.length, end: line.length }
}
