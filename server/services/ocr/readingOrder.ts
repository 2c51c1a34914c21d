/** The box of a line of text, in pixels. */
interface Line {
  left: number
  top: number
  width: number
  height: number
}

const right = ({ left, width }: Line) => left + width

/** Columns have at least so many rows side by side. Fewer are read across, as the answers of a question. */
const minRows = 3

/** Groups lines that stand side by side. */
function rowsOf<T extends Line>(lines: readonly T[]): T[][] {
  const rows: T[][] = []
  for (const line of lines.toSorted((a, b) => a.top - b.top)) {
    const row = rows.at(-1)
    if (row && line.top - row[0]!.top < Math.min(line.height, row[0]!.height) / 2) row.push(line)
    else rows.push([line])
  }
  return rows.map((row) => row.toSorted((a, b) => a.left - b.left))
}

/** Divides lines wherever an upright strip as wide as a character is free in all of them. */
function columnsOf<T extends Line>(lines: readonly T[]): T[][] {
  const columns: T[][] = []
  let end = -Infinity
  for (const line of lines.toSorted((a, b) => a.left - b.left)) {
    if (line.left - end >= line.height) columns.push([])
    columns.at(-1)!.push(line)
    end = Math.max(end, right(line))
  }
  return columns
}

const areColumns = (rows: readonly (readonly Line[])[]) =>
  rows.filter(({ length }) => length > 1).length >= minRows && columnsOf(rows.flat()).length > 1

/** Orders the lines of a page as people read them: row by row, and columns one after another. A line across columns ends them. */
export function inReadingOrder<T extends Line>(lines: readonly T[]): T[] {
  const rows = rowsOf(lines)
  const ordered: T[] = []
  for (let from = 0, to = 0; from < rows.length; from = to) {
    // The longest run of rows that begins here and stands in columns is read by columns.
    for (to = rows.length; to > from + 1 && !areColumns(rows.slice(from, to));) to--
    const run = rows.slice(from, to)
    ordered.push(...(to > from + 1 ? columnsOf(run.flat()).flatMap((column) => rowsOf(column).flat()) : run.flat()))
  }
  return ordered
}
