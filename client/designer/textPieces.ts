/** Cuts a text at each separator, or at line breaks without one; or into its characters. Nothing blank is left. */
export const piecesOf = (text: string, separator: string | null) =>
  (separator === null ? [...text] : text.split(separator || '\n')).map((piece) => piece.trim()).filter(Boolean)
