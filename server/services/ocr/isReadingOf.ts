const lookAlikes: Record<string, string> = {
  '。': '.',
  '“': '"',
  '”': '"',
  '‘': "'",
  '’': "'",
  '×': 'x',
  '−': '-',
  ɑ: 'a',
  ɡ: 'g',
}

/** The model overlooks most tone marks, and lacks some of the marked vowels altogether. */
const blanksAndTones = /[\s\u0300\u0301\u0304\u030c]/g

/** Returns what the model can tell of a text. "？" and "?" are the same to it, for example. */
const legibleForm = (text: string) =>
  Array.from(text.normalize('NFKD').replace(blanksAndTones, ''), (character) => lookAlikes[character] ?? character).join('')

/** Returns whether what was read from a pen pad is the expected text. */
export const isReadingOf = (expected: string, reading: string) => legibleForm(expected) === legibleForm(reading)
