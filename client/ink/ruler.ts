import type { Box } from '../kit/box'
import type { Size } from './pictures'
import { distance, type Point } from './strokes'

/** The values of `measuret`: which scales the ruler shows. */
const scales = { none: 0, degrees: 1, millimetres: 2, both: 3 }
/** The values of `measured`: where the millimetres begin. */
const origins = { middle: 0, topLeft: 1, bottomRight: 2 }

export interface RulerScale {
  measuret: number
  measured: number
  pixelsPerMm: number
}

export const showsDegrees = ({ measuret }: RulerScale) => measuret === scales.degrees || measuret === scales.both

/** A line with millimetre ticks, counted from its start, in pixels of the box. */
export interface ScaleLine {
  from: Point
  to: Point
  /** On an edge: the direction into the box. */
  inwards?: Point
  /** degrees by which its labels are turned */
  labelAngle: number
}

/** Returns the edges, diagonals and centre lines that carry millimetres. */
export function scaleLines({ width: w, height: h }: Size, { measuret, measured }: RulerScale): ScaleLine[] {
  if (measuret !== scales.millimetres && measuret !== scales.both) return []
  const line = (x1: number, y1: number, x2: number, y2: number, labelAngle: number, inwards?: Point) => ({
    from: { x: x1 * w, y: y1 * h },
    to: { x: x2 * w, y: y2 * h },
    labelAngle,
    inwards,
  })
  // Positions are fractions of the box.
  const start = measured === origins.middle ? 0.5 : measured === origins.topLeft ? 0 : 1
  const ends = [1, 0].filter((end) => end !== start)
  const edges = ends.flatMap((end) => [
    ...(w > 60 ? [line(start, 0, end, 0, 0, { x: 0, y: 1 }), line(start, 1, end, 1, 0, { x: 0, y: -1 })] : []),
    ...(h > 60 ? [line(0, start, 0, end, -90, { x: 1, y: 0 }), line(1, start, 1, end, 90, { x: -1, y: 0 })] : []),
  ])
  if (!edges.length) return []
  if (measured === origins.middle) {
    const rays = [0, 45, 90, 135, 180, -135, -90, -45].map((angle) => {
      const { x, y } = onCircle({ x: 0, y: 0 }, 1, angle)
      return line(0.5, 0.5, (1 + Math.round(x)) / 2, (1 + Math.round(y)) / 2, angle)
    })
    return [...edges, ...rays]
  }
  const [end, slope] = [1 - start, (Math.atan2(h, w) * 180) / Math.PI]
  const diagonals = [line(start, start, end, end, slope), line(start, end, end, start, -slope)]
  return [...edges, ...diagonals, line(start, 0.5, end, 0.5, 0), line(0.5, start, 0.5, end, -90)]
}

/** Returns the point of every millimetre on a line; the index is the count. */
export function ticksOn({ from, to }: ScaleLine, pixelsPerMm: number): Point[] {
  const steps = distance(from, to) / pixelsPerMm
  return Array.from({ length: Math.floor(steps) + 1 }, (_, i) => ({
    x: from.x + ((to.x - from.x) * i) / steps,
    y: from.y + ((to.y - from.y) * i) / steps,
  }))
}

/** Returns the degrees that have a tick on a protractor of this radius. */
export function degreeTicks(radius: number): number[] {
  const step = radius > 150 ? 1 : radius > 50 ? 5 : 10
  return radius > 30 ? Array.from({ length: 360 / step }, (_, i) => i * step) : []
}

/** `degrees` run clockwise from the right. */
export function onCircle({ x, y }: Point, radius: number, degrees: number): Point {
  const angle = (degrees * Math.PI) / 180
  return { x: x + radius * Math.cos(angle), y: y + radius * Math.sin(angle) }
}

/** Returns the points of a ruler that shapes snap to, on the page: corners, middles, centre and ticks. */
export function snapPoints(box: Box, scale: RulerScale): Point[] {
  const { width, height } = box
  const centre = { x: width / 2, y: height / 2 }
  const radius = Math.min(width, height) / 2
  const upright = [
    ...[0, height, centre.y].flatMap((y) => [0, width, centre.x].map((x) => ({ x, y }))),
    ...(showsDegrees(scale) ? degreeTicks(radius) : []).map((degrees) => onCircle(centre, radius, degrees)),
    ...scaleLines(box, scale).flatMap((line) => ticksOn(line, scale.pixelsPerMm)),
  ]
  const { x: cos, y: sin } = onCircle({ x: 0, y: 0 }, 1, box.angle ?? 0)
  return upright.map(({ x, y }) => ({
    x: box.left + centre.x + (x - centre.x) * cos - (y - centre.y) * sin,
    y: box.top + centre.y + (x - centre.x) * sin + (y - centre.y) * cos,
  }))
}

/** Returns the nearest candidate that is closer than `radius`, or else the point itself, to two decimals. */
export function snap(point: Point, candidates: Point[], radius: number): Point {
  let [nearest, least] = [point, radius]
  for (const candidate of candidates) {
    const apart = distance(point, candidate)
    if (apart < least) [nearest, least] = [candidate, apart]
  }
  return { x: Math.round(nearest.x * 100) / 100, y: Math.round(nearest.y * 100) / 100 }
}

/** Moves a box as little as needed for its centre to lie in the area. */
export function holdCentre(box: Box, area: Size): Box {
  const hold = (start: number, size: number, limit: number) => Math.min(Math.max(start, -size / 2), limit - size / 2)
  return { ...box, left: hold(box.left, box.width, area.width), top: hold(box.top, box.height, area.height) }
}
