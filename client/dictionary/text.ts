/** The ideographic space stands where a line has no Chinese character. */
export const noCharacter = '\u3000'

/** Splits a line at its annotation, which runs from the first 【 to the first 】. */
function splitLine(line: string): [before: string, annotation: string, after: string] {
  const [start, end] = [line.indexOf('【'), line.indexOf('】') + 1]
  return start >= 0 && end > start ? [line.slice(0, start), line.slice(start, end), line.slice(end)] : [line, '', '']
}

const onlyChinese = (text: string) => text.replace(/[^\u4e00-\u9fa5]/g, '')

/** Returns a line as the screen shows it. */
export const withoutAnnotations = (line: string) => line.replace(/【[^】]*】/g, '')

/** Returns the characters of a line that can be practised. */
export function getChinese0(line: string) {
  const [before, , after] = splitLine(line)
  return onlyChinese(before + after)
}

/** Returns those characters with the line's annotation in its place. */
export function getChinese(line: string) {
  const [before, annotation, after] = splitLine(line)
  return onlyChinese(before) + annotation + (getChinese0(line) ? onlyChinese(after) : noCharacter)
}

/** Moves the first entry to the end, or with a step of -1 the last one to the front. */
export const rotate = <T>(list: readonly T[], step: 1 | -1) => [...list.slice(step), ...list.slice(0, step)]
