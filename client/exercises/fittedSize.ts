/** A text is never made smaller than this, in percent of the width; what does not fit then is scrolled. */
const minSize = 4
/** A line of at most this many ems is a word, which is not broken. */
const maxWordEms = 4

/** Returns a line's estimated width in ems: a Latin letter or a digit takes about 0.6 of a Chinese character. */
const emsOf = (line: string) => [...line].reduce((sum, character) => sum + (character < '\u0250' ? 0.6 : 1), 0)

/**
 * Returns the largest font size up to `size` at which a text fits a box. All measures are in percent of the window's width,
 * and a line is 1 em high.
 */
export function fittedSize(text: string, size: number, width: number, height: number): number {
  const lines = text.split('\n').map(emsOf)
  function fits(candidate: number) {
    const emsPerRow = Math.floor(width / candidate)
    const rows = lines.reduce((sum, ems) => sum + Math.max(1, Math.ceil(ems / emsPerRow)), 0)
    return rows * candidate <= height && lines.every((ems) => ems > maxWordEms || ems <= emsPerRow)
  }
  let fitted = size
  while (!fits(fitted) && fitted > minSize) fitted *= 0.96
  return fitted
}
