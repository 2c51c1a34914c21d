/**
 * Splits a text at the separator, at line breaks if that is '', or into characters if it is null. Blank pieces are
 * dropped.
 */
export const piecesOf = (text: string, separator: string | null) =>
  (separator === null ? [...text] : text.split(separator || '\n')).map((piece) => piece.trim()).filter(Boolean)
