import { type Blob, boxOf } from './blobs'

/** More rows than these are not written on a pad. */
const maxRows = 12
/** The usual distance from one handwritten character to the next, as a share of their height. */
const usualPitch = 1.1
/** What a division costs whose rows overlap by their whole height, since it cuts through characters. */
const overlapCost = 0.7

/** Divides ink into rows of about the same height, with as little ink as possible where they meet. */
function divide(ink: Blob[], count: number): Blob[][] {
  const { left, top, right, bottom } = boxOf(ink)
  const rowHeight = (bottom - top) / count
  const inkAt = (y: number) => ink.reduce((sum, blob) => sum + (blob.top <= y && y < blob.bottom ? blob.right - blob.left : 0), 0)
  const cuts = Array.from({ length: count - 1 }, (_, index) => {
    const middle = top + (index + 1) * rowHeight
    let [cut, least] = [middle, Infinity]
    for (let y = Math.ceil(middle - 0.4 * rowHeight); y < middle + 0.4 * rowHeight; y++) {
      const cost = inkAt(y) + (0.2 * (right - left) * Math.abs(y - middle)) / (bottom - top)
      if (cost < least) [cut, least] = [y, cost]
    }
    return cut
  })
  const rowOf = (blob: Blob) => cuts.filter((cut) => cut < (blob.top + blob.bottom) / 2).length
  return Array.from({ length: count }, (_, row) => ink.filter((blob) => rowOf(blob) === row)).filter((row) => row.length)
}

/** Returns the rows of some writing whose text is so many characters wide. In too few rows they would be flat, in too many tall. */
export function findRows(ink: Blob[], textWidth: number): Blob[][] {
  const { top, bottom } = boxOf(ink)
  let [best, least] = [[ink], Infinity]
  for (let count = 1; count <= Math.min(Math.ceil(textWidth), maxRows); count++) {
    const rows = divide(ink, count)
    const boxes = rows.map(boxOf)
    const rowHeight = (bottom - top) / count
    const length = boxes.reduce((sum, box) => sum + box.right - box.left, 0)
    const overlap = boxes.reduce((sum, box, row) => sum + Math.max(0, (boxes[row - 1]?.bottom ?? 0) - box.top), 0)
    const cost = Math.abs(Math.log(length / rowHeight / usualPitch / textWidth)) + (overlapCost * overlap) / rowHeight
    if (cost < least) [best, least] = [rows, cost]
  }
  return best
}
