import type { Size } from './pictures'
import type { Box } from '../kit/box'

export type Pixels = Pick<ImageData, 'data' | 'width' | 'height'>

/** Neighbouring pixels form an edge when their colours are further apart than this. */
const threshold = 20
/** An inward search ends at this share of the way to the board's centre. */
const inwardReach = 0.67

/** Returns the distance in colour from a pixel to its neighbour. The picture's outermost pixels have none. */
function edgeStrength({ data, width, height }: Pixels, x: number, y: number, dx: number, dy: number) {
  if (x < 1 || y < 1 || x >= width - 1 || y >= height - 1) return 0
  const [here, next] = [4 * (y * width + x), 4 * ((y + dy) * width + x + dx)]
  return Math.hypot(...[0, 1, 2].map((channel) => data[here + channel]! - data[next + channel]!))
}

/** Returns the first edge from a side at `start`, which runs from `from` to `to` and lies across from `opposite`. */
function findEdge(
  image: Pixels,
  axis: 'x' | 'y',
  start: number,
  opposite: number,
  [from, to]: [number, number],
  inwards: boolean,
) {
  const step = Math.sign(opposite - start) * (inwards ? 1 : -1)
  const length = axis === 'x' ? image.width : image.height
  const reach = inwards ? (inwardReach * Math.abs(opposite - start)) / 2 : step < 0 ? start : length - start
  const margin = inwards ? (to - from) / 4 : 0
  const spacing = Math.max(1, Math.floor((to - from) / 20))
  for (let way = 0; way <= reach; way++) {
    const position = start + step * way
    let hits = 0
    for (let along = from + margin; along <= to - margin; along += spacing) {
      const strength =
        axis === 'x'
          ? edgeStrength(image, position, Math.trunc(along), step, 0)
          : edgeStrength(image, Math.trunc(along), position, 0, step)
      if (strength > threshold) hits++
    }
    if (hits >= (inwards ? 5 : 10)) return position
  }
  return undefined
}

/** Returns the board moved to the nearest edges inside or outside it, or undefined when no side finds one. */
export function refineBoard(image: Pixels, shown: Size, board: Box, inwards: boolean): Box | undefined {
  const [sx, sy] = [image.width / shown.width, image.height / shown.height]
  const [left, top] = [Math.round(board.left * sx), Math.round(board.top * sy)]
  const [right, bottom] = [left + Math.round(board.width * sx) + 2, top + Math.round(board.height * sy) + 2]
  const found = [
    findEdge(image, 'x', left, right, [top, bottom], inwards),
    findEdge(image, 'y', top, bottom, [left, right], inwards),
    findEdge(image, 'x', right, left, [top, bottom], inwards),
    findEdge(image, 'y', bottom, top, [left, right], inwards),
  ]
  if (found.every((edge) => edge === undefined)) return undefined
  const [x1 = left, y1 = top, x2 = right, y2 = bottom] = found
  return {
    left: Math.round(x1 / sx) + 1,
    top: Math.round(y1 / sy) + 1,
    width: Math.max(1, Math.round((x2 - x1) / sx) - 1),
    height: Math.max(1, Math.round((y2 - y1) / sy) - 1),
  }
}

/** Returns the smallest box that holds every pixel that is not fully transparent. An empty picture is returned whole. */
export function contentBox({ data, width, height }: Pixels): Box {
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      if (!data[4 * (y * width + x) + 3]) continue
      left = Math.min(left, x)
      right = Math.max(right, x)
      top = Math.min(top, y)
      bottom = y
    }
  return right < 0 ? { left: 0, top: 0, width, height } : { left, top, width: right - left + 1, height: bottom - top + 1 }
}
