import { clamp } from '../../records/clamp'

/** A rectangle in pixels of its parent, rotated about its centre by `angle` degrees. */
export interface Box {
  left: number
  top: number
  width: number
  height: number
  angle?: number
}

/** Returns the CSS position and size of a box, without its angle. */
export const boxStyle = ({ left, top, width, height }: Box) => ({
  left: `${left}px`,
  top: `${top}px`,
  width: `${width}px`,
  height: `${height}px`,
})

/** The resize handles, named by vertical position (t, m, b), then horizontal (l, m, r). */
export const sticks = ['tl', 'tm', 'tr', 'mr', 'br', 'bm', 'bl', 'ml'] as const
export type Stick = (typeof sticks)[number]

/** The edge beside which the rotate handle stands, or inside the box at its left end. */
export type TurnPlace = 'right' | 'left' | 'bottom' | 'top' | 'inside'
/** Resize handles that are drawn, and whether they had to be placed inside the box; where the rotate handle is, if anywhere. */
export interface Handles {
  sticks: readonly Stick[]
  inside?: boolean
  turn?: TurnPlace
}

/** A finger meets a handle within this many pixels of its centre. */
export const handleReach = 16

export interface Limits {
  /** grid steps */
  snap?: { x: number; y: number }
  /** the parent's size, where the box must stay inside */
  parent?: { width: number; height: number }
  /** the minimum width and height after a resize; a box that is smaller already may stay so */
  minSize?: number
  /** A stick at a corner keeps the proportions. */
  keepsShape?: boolean
}

/** Returns the signed distance from the nearest grid line. */
function gridOffset(position: number, step: number) {
  const rest = ((position % step) + step) % step
  return rest > step / 2 ? rest - step : rest
}

/** Moves one axis so that the nearer of both edges lands on the grid. */
function snapToGrid(start: number, size: number, step: number) {
  const [first, last] = [gridOffset(start, step), gridOffset(start + size, step)]
  return start - (Math.abs(last) < Math.abs(first) ? last : first)
}

export function moveBox(box: Box, dx: number, dy: number, { snap, parent }: Limits = {}): Box {
  let [left, top] = [box.left + dx, box.top + dy]
  if (snap) [left, top] = [snapToGrid(left, box.width, snap.x), snapToGrid(top, box.height, snap.y)]
  if (parent) [left, top] = [clamp(left, 0, parent.width - box.width), clamp(top, 0, parent.height - box.height)]
  return { ...box, left, top }
}

export function rotate(x: number, y: number, degrees: number): [number, number] {
  const angle = (degrees * Math.PI) / 180
  return [x * Math.cos(angle) - y * Math.sin(angle), x * Math.sin(angle) + y * Math.cos(angle)]
}

/** One axis of a resize: the dragged edge follows the pointer, the other stays. */
function resizeAxis(
  start: number,
  size: number,
  edge: 'first' | 'last' | undefined,
  by: number,
  step = 0,
  parentSize = Infinity,
  minSize = 50,
) {
  if (!edge) return [start, size] as const
  const smallest = Math.min(minSize, size)
  const position = (edge === 'first' ? start : start + size) + by
  const aligned = step ? Math.round(position / step) * step : position
  if (edge === 'last') return [start, clamp(aligned - start, smallest, parentSize - start)] as const
  const first = clamp(aligned, parentSize === Infinity ? -Infinity : 0, start + size - smallest)
  return [first, start + size - first] as const
}

const edgeOf = (letter: string) => (letter === 't' || letter === 'l' ? 'first' : letter === 'm' ? undefined : 'last')

/** Returns by how much a box becomes wider when its corner is pulled outwards by `x` and `y` and its proportions stay. */
function alongDiagonal({ width, height }: Box, x: number, y: number) {
  return (width * (x * width + y * height)) / (width ** 2 + height ** 2)
}

/** Moves the edges of the dragged stick. The opposite edges stay fixed on the screen, also on a rotated box. */
export function resizeBox(box: Box, stick: Stick, dx: number, dy: number, limits: Limits = {}): Box {
  const { snap, parent, minSize } = limits
  const angle = box.angle ?? 0
  const [x, y] = rotate(dx, dy, -angle)
  const [across, down] = [edgeOf(stick[1]!), edgeOf(stick[0]!)] as const
  const straight = angle ? {} : { snap, parent }
  const keepsShape = limits.keepsShape && across && down
  const outwards = (edge: typeof across, by: number) => (edge === 'first' ? -by : by)
  const byX = keepsShape ? outwards(across, alongDiagonal(box, outwards(across, x), outwards(down, y))) : x
  const [left, width] = resizeAxis(box.left, box.width, across, byX, straight.snap?.x, straight.parent?.width, minSize)
  const scaled = (width / box.width) * box.height
  const [top, height] = keepsShape
    ? [down === 'last' ? box.top : box.top + box.height - scaled, scaled]
    : resizeAxis(box.top, box.height, down, y, straight.snap?.y, straight.parent?.height, minSize)
  // The box turns about its centre, and that has moved along the box's own axes.
  const [cx, cy] = rotate(left + width / 2 - box.left - box.width / 2, top + height / 2 - box.top - box.height / 2, angle)
  return {
    ...box,
    width,
    height,
    left: box.left + box.width / 2 + cx - width / 2,
    top: box.top + box.height / 2 + cy - height / 2,
  }
}

interface Point {
  x: number
  y: number
}

/** Returns the angle after the pointer has moved round the centre: from -180 to 180, to two decimals. */
export function turnBox(angle: number, centre: Point, from: Point, to: Point): number {
  const at = ({ x, y }: Point) => (Math.atan2(y - centre.y, x - centre.x) * 180) / Math.PI
  const full = angle + at(to) - at(from)
  return Math.round((((full % 360) + 540) % 360) * 100 - 18000) / 100
}

/** Scales a box by a pinch, with its upper left corner fixed. */
export const pinchBox = (box: Box, ratio: number): Box => ({
  ...box,
  width: Math.max(10, box.width * ratio),
  height: Math.max(10, box.height * ratio),
})
