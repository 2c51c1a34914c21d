/** Returns whether a text is a number, or the beginning of one, of at most 11 characters. */
export const isNumberSoFar = (text: string) => text.length <= 11 && /^-?(\d+\.?\d*)?$/.test(text)

/** Returns the input after a key of the number pad: a digit, the point or the sign. */
export function pressKey(value: string, key: string): string {
  if (key === '-+') return value.startsWith('-') ? value.slice(1) : `-${value}`
  const longer = value + key
  return value === '0' && key === '0' ? value : isNumberSoFar(longer) ? longer : value
}
