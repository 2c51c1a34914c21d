import sharp, { type Sharp } from 'sharp'
import { penStrokes, strokesSvg } from './penStrokes'

/** Characters are compared at this many pixels a side, by the directions in which the ink runs in each cell. */
const [side, cell, directions] = [64, 8, 4]
/** A clumsy hand reaches this likeness to the right strokes. So do some characters that share most of them. */
const leastLikeness = 0.85

/** Returns how much of a line's ink runs in each direction in each cell, given how many characters it has. */
async function inkDirections(line: Sharp, characters: number): Promise<number[]> {
  const width = side * characters
  // Each step needs the outcome of the one before, which a single call would put into another order.
  const page = await line.flatten({ background: '#fff' }).png().toBuffer()
  const ink = await sharp(page).trim({ background: '#fff', threshold: 60 }).png().toBuffer()
  const pixels = await sharp(ink).resize(width, side, { fit: 'fill' }).blur(1.5).greyscale().raw().toBuffer()
  const [columns, rows] = [width / cell, side / cell]
  const sums = Array.from({ length: columns * rows * directions }, () => 0)
  for (let y = 1; y < side - 1; y++)
    for (let x = 1; x < width - 1; x++) {
      const at = y * width + x
      const [dx, dy] = [pixels[at + 1]! - pixels[at - 1]!, pixels[at + width]! - pixels[at - width]!]
      const direction = ((Math.atan2(dy, dx) / Math.PI + 1) * directions) % directions
      const [left, top, first] = [Math.floor(x / cell - 0.5), Math.floor(y / cell - 0.5), Math.floor(direction)]
      // An edge counts for the nearest cells and directions, so that a small shift changes little.
      for (const column of [left, left + 1])
        for (const row of [top, top + 1])
          for (const next of [0, 1]) {
            if (column < 0 || row < 0 || column >= columns || row >= rows) continue
            const near = (1 - Math.abs(column + 0.5 - x / cell)) * (1 - Math.abs(row + 0.5 - y / cell))
            const share = near * (1 - Math.abs(first + next - direction))
            sums[(row * columns + column) * directions + ((first + next) % directions)]! += Math.hypot(dx, dy) * share
          }
    }
  return sums.map(Math.sqrt)
}

/** Returns the strokes of a text as a line, or undefined if they aren't known. */
function lineOf(text: string): Sharp | undefined {
  try {
    const strokes = Array.from(text).flatMap((character, column) =>
      penStrokes(character).map((stroke) => stroke.map(([x, y]) => [x + 1100 * column, y])),
    )
    const length = Array.from(text).length
    const viewBox = `-40 -100 ${1100 * length} 1200`
    return sharp(
      Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="${128 * length}" height="140" viewBox="${viewBox}">
        ${strokesSvg(strokes)}</svg>`),
    )
  } catch {
    return undefined
  }
}

const dot = (a: number[], b: number[]) => a.reduce((sum, value, i) => sum + value * b[i]!, 0)

/** Returns how much the ink of a line is like the strokes of a text, from 0 to 1. */
async function likeness(line: Sharp, text: string): Promise<number> {
  const strokes = lineOf(text)
  if (!strokes) return 0
  const { length } = Array.from(text)
  const [written, right] = [await inkDirections(line.clone(), length), await inkDirections(strokes, length)]
  return dot(written, right) / Math.sqrt(dot(written, written) * dot(right, right) || 1)
}

/** Returns whether a line shows the strokes of a text, and not rather those of what the model has read in it. */
export async function showsStrokesOf(text: string, line: Sharp, reading: string): Promise<boolean> {
  const own = await likeness(line, text)
  return own >= leastLikeness && own >= (await likeness(line, reading))
}
