/** The first 【…】 of a text is a blank to fill; further ones are plain text. */
const blank = /【([^】]*)】/

/** Returns the text as the child sees it, without the brackets of its blank. */
export const withoutBrackets = (title: string) => title.replace(/【/, '').replace(/】/, '')

export const hasBlank = (title: string) => blank.test(title)

export const fillBlank = (title: string, answer: string) => title.replace(blank, () => `【${answer}】`)

/** Returns a number's shortest form, without leading zeros or trailing zeros after the point. */
export const shortNumber = (value: string) => String(Number(value) + 0)

/** Returns the choices in a comma list, each once. A list without any comma but Chinese ones was typed with a Chinese keyboard. */
export function choicesIn(list: string): string[] {
  const choices = list.split(list.includes(',') ? ',' : '，').map((choice) => choice.trim())
  return [...new Set(choices)].filter(Boolean)
}

const number = /^\s*[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?\s*$/i
type AnswerKind = 'number' | 'text' | 'choice'

/** What a child is asked on a keyboard. */
export interface AnswerQuestion {
  kind: AnswerKind
  choices?: readonly string[]
  /** a choice can be taken back */
  clearable?: boolean
}

/** An answer that is a number is typed on the number pad. */
export const answerKind = (content: string): AnswerKind => (number.test(content) ? 'number' : 'text')

/** Blanks that the author typed around the answer don't count. */
export const isRight = (kind: AnswerKind, value: string, content: string) =>
  kind === 'number' ? Number(value) === Number(content) : value === content.trim()
