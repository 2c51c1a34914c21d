// All measures are in percent of the window's width.

/** A text is never made smaller than this; what does not fit then is scrolled. */
export const minSize = 4
/** A line of at most this many ems, besides the punctuation at its end, is a word, which is not broken. */
const maxWordEms = 4
const closingMarks = /[，。！？、；：”）》]+$/u
/** Each try makes the texts smaller by this factor. */
const shrinkFactor = 0.96

/** Returns a line's estimated width in ems: a Latin letter or a digit takes about 0.6 of a Chinese character. */
export const emsOf = (line: string) => [...line].reduce((sum, character) => sum + (character < '\u0250' ? 0.6 : 1), 0)

/** What stays in one row: a Latin word, a sum or a single character, with the punctuation after it. */
const unbreakable = /(?:[!-\u024f]+|.)[，。！？、；：”）》]*/gu

/** The spaces of a sum, such as 3 + 5 = ? */
const spacesInSum = / (?=[-+×÷=<>])|(?<=[-+×÷=<>]) /gu

/** Returns the widths in ems of the pieces between which a line may be broken. */
const piecesOf = (line: string) =>
  (emsOf(line.replace(closingMarks, '')) <= maxWordEms ? [line] : line.replace(spacesInSum, '_').match(unbreakable)!).map(emsOf)

function rowCount(pieces: number[], emsPerRow: number) {
  let [rows, used] = [1, 0]
  for (const ems of pieces) {
    if (used && used + ems > emsPerRow) [rows, used] = [rows + 1, 0]
    used += ems
  }
  return rows
}

/** Texts of one font size, each in a box of the same width. */
export interface TextBlock {
  texts: readonly string[]
  /** the font size that is wanted */
  size: number
  width: number
  /** the height of a line in ems, times the number of boxes that stand above each other */
  lineHeight: number
}

/**
 * Returns the font sizes at which blocks that stand above each other fit a height, and no word is broken. They shrink in
 * proportion, and not below `least`. Texts that fit keep their size.
 */
export function fittedSizes(blocks: readonly TextBlock[], height: number, least = minSize): number[] {
  const measured = blocks.map(({ texts, size, width, lineHeight }) => {
    const pieces = texts.map((text) => text.split('\n').map(piecesOf))
    const unbroken = Math.min(size, width / Math.max(1, ...pieces.flat(2)))
    const sizeAt = (scale: number) => Math.max(Math.min(size, least), Math.min(unbroken, size * scale))
    const rowsAt = (fitted: number) => pieces.map((lines) => lines.reduce((sum, line) => sum + rowCount(line, width / fitted), 0))
    return { sizeAt, heightAt: (scale: number) => Math.max(0, ...rowsAt(sizeAt(scale))) * sizeAt(scale) * lineHeight }
  })
  const largest = Math.max(...blocks.map(({ size }) => size))
  const heightAt = (scale: number) => measured.reduce((sum, block) => sum + block.heightAt(scale), 0)
  let scale = 1
  while (largest * scale > least && heightAt(scale) > height) scale *= shrinkFactor
  return measured.map(({ sizeAt }) => sizeAt(scale))
}
