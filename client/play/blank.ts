/** The first 【…】 of a text is a blank to fill; further ones are plain text. */
const blank = /【([^】]*)】/

/** What a child sees: the blank without its brackets. */
export const showBlank = (title: string) => title.replace(/【/, '').replace(/】/, '')

export const fillBlank = (title: string, answer: string) => title.replace(blank, () => `【${answer}】`)

/** Written in its shortest form: no leading zeros, none after the point. */
export const shortNumber = (value: string) => String(Number(value) + 0)

const number = /^\s*[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?\s*$/i
export type AnswerKind = 'number' | 'text' | 'choice'

/** What a child is asked on a keyboard. */
export interface AnswerQuestion {
  kind: AnswerKind
  choices?: readonly string[]
  /** a choice can be taken back */
  clearable?: boolean
  /** the blank stands low on the screen: the keyboard keeps to the top */
  high?: boolean
}

/** An answer that begins like a number is typed on the number pad. */
export const answerKind = (content: string): AnswerKind => (Number.isNaN(Number.parseFloat(content)) ? 'text' : 'number')

export function isRight(kind: AnswerKind, value: string, content: string) {
  return kind === 'number' ? number.test(content) && Number(value) === Number(content) : value === content
}
