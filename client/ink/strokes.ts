import type { Box } from '../kit/box'

/** A position in display pixels, x to the right and y downwards. */
export interface Point {
  x: number
  y: number
}

export interface StrokePoint extends Point {
  /** above 0, at most 1 */
  pressure: number
  /** degrees */
  tiltX: number
  tiltY: number
  /** milliseconds since the epoch */
  time: number
  isEndOfStroke: boolean
}

/** The values of `pentype`. */
export const penTypes = { touch: 0, tablet: 1, eraser: 2 }

/** The settings that a stroke keeps. Widths are radii, so ink is twice as thick. */
export interface StrokeStyle {
  penColor: string
  /** radius of the dot that starts a stroke, 0 for the middle width */
  dotSize: number
  minWidth: number
  maxWidth: number
  /** weight of the newest speed in the filtered speed */
  velocityFilterWeight: number
  compositeOperation: GlobalCompositeOperation
}

export interface StrokeGroup extends StrokeStyle {
  points: StrokePoint[]
}

export interface StrokeCurve {
  start: Point
  control1: Point
  control2: Point
  end: Point
  startWidth: number
  endWidth: number
}

export const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)
const middleWidth = ({ minWidth, maxWidth }: StrokeStyle) => (minWidth + maxWidth) / 2
export const dotRadius = (style: StrokeStyle) => style.dotSize || middleWidth(style)

/**
 * Returns a function that follows a path from point to point, and returns the places that it has passed. Along the path they lie
 * `gap` apart, however far the points do.
 */
export function spacePoints(start: Point, gap: number) {
  let [last, left] = [start, gap]
  return (next: Point) => {
    const passed: Point[] = []
    for (let rest = distance(last, next); rest >= left; rest = distance(last, next)) {
      const part = left / rest
      last = { x: last.x + part * (next.x - last.x), y: last.y + part * (next.y - last.y) }
      passed.push(last)
      left = gap
    }
    left -= distance(last, next)
    last = next
    return passed
  }
}

/** Returns the box that holds the points with a margin around them. */
export function areaOf(points: Point[], margin: number): Box {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const { x, y } of points) {
    ;[left, right] = [Math.min(left, x), Math.max(right, x)]
    ;[top, bottom] = [Math.min(top, y), Math.max(bottom, y)]
  }
  return { left: left - margin, top: top - margin, width: right - left + 2 * margin, height: bottom - top + 2 * margin }
}

/** Returns the box that holds another one after a transform. */
export function transformBox({ left, top, width, height }: Box, matrix: DOMMatrix): Box {
  const corners = [left, left + width].flatMap((x) => [top, top + height].map((y) => matrix.transformPoint({ x, y })))
  return areaOf(corners, 0)
}

/** Returns the box with its edges moved outwards to whole pixels of a canvas that has `ratio` of them for each on screen. */
export function wholePixels({ left, top, width, height }: Box, ratio: number): Box {
  const [x, y] = [left, top].map((start) => Math.floor(start * ratio)) as [number, number]
  const [right, bottom] = [left + width, top + height].map((end) => Math.ceil(end * ratio)) as [number, number]
  return { left: x / ratio, top: y / ratio, width: (right - x) / ratio, height: (bottom - y) / ratio }
}

export const overlap = (a: Box, b: Box) =>
  a.left < b.left + b.width && b.left < a.left + a.width && a.top < b.top + b.height && b.top < a.top + a.height

/** Returns a box that holds all ink of a curve. */
export const curveArea = ({ start, control1, control2, end }: StrokeCurve, maxWidth: number) =>
  areaOf([start, control1, control2, end], maxWidth + 1)

/** Returns a box that holds all ink of a stroke. Between two points a curve swings out by less than the longest gap. */
export function strokeArea({ points, maxWidth, dotSize }: StrokeGroup) {
  const gap = points.reduce((longest, point, i) => Math.max(longest, distance(point, points[i - 1] ?? point)), 0)
  return areaOf(points, Math.max(maxWidth, dotSize) + gap + 1)
}

const pointsPerArea = 8

/** Returns boxes that together hold all ink of a stroke. A single one would be nearly the whole page for a long diagonal. */
export function strokeAreas(group: StrokeGroup) {
  const count = Math.max(1, Math.ceil((group.points.length - 1) / pointsPerArea))
  return Array.from({ length: count }, (_, i) =>
    strokeArea({ ...group, points: group.points.slice(i * pointsPerArea, (i + 1) * pointsPerArea + 1) }),
  )
}

export function positionAt({ start, control1, control2, end }: StrokeCurve, t: number): Point {
  const u = 1 - t
  const along = (axis: keyof Point) =>
    u ** 3 * start[axis] + 3 * u * u * t * control1[axis] + 3 * u * t * t * control2[axis] + t ** 3 * end[axis]
  return { x: along('x'), y: along('y') }
}

/** Returns the length of ten chords along the curve. */
export function curveLength(curve: StrokeCurve) {
  let length = 0
  for (let i = 0; i < 10; i++) length += distance(positionAt(curve, i / 10), positionAt(curve, (i + 1) / 10))
  return length
}

/** Returns the control points on both sides of `q` for a smooth path through the three points. */
function calculateControlPoints(p: Point, q: Point, r: Point) {
  const [before, after] = [distance(p, q), distance(q, r)]
  const k = after / (before + after) || 0
  const [dx, dy] = [(r.x - p.x) / 2, (r.y - p.y) / 2]
  return { incoming: { x: q.x - dx * (1 - k), y: q.y - dy * (1 - k) }, outgoing: { x: q.x + dx * k, y: q.y + dy * k } }
}

/** What the widths of a stroke depend on besides its style. The smoothed width carries over from stroke to stroke. */
export interface Nib {
  pentype: number
  smoothedWidth?: number
}

/** Returns the nib for strokes of either pen. The touch pen's have equal limits, which give a constant width. */
export const replayNib = (): Nib => ({ pentype: penTypes.tablet })

/** Joins the points of one stroke into curves. A curve is known only when the point after its end has arrived. */
export class CurveTracer {
  private window: StrokePoint[] = []
  private lastVelocity = 0
  private lastWidth: number

  constructor(
    private style: StrokeStyle,
    private nib: Nib,
  ) {
    this.lastWidth = middleWidth(style)
  }

  add(point: StrokePoint): StrokeCurve | undefined {
    this.window.push(point)
    if (this.window.length < 3) return undefined
    if (this.window.length === 3) this.window.unshift(this.window[0]!)
    const [a, b, c, d] = this.window as [StrokePoint, StrokePoint, StrokePoint, StrokePoint]
    this.window.shift()
    return this.curve([a, b, c, d], this.nextWidth(b, c, d))
  }

  /** Returns the curve to the last point, where the pen was lifted. A single point has none. */
  finish(): StrokeCurve | undefined {
    const [c, b, a = b] = this.window.toReversed()
    return b && this.curve([a!, b, c!, c!], this.nextWidth(b, c!, c!))
  }

  private curve([a, start, end, d]: [Point, Point, Point, Point], endWidth: number): StrokeCurve {
    const startWidth = this.lastWidth
    this.lastWidth = endWidth
    const control1 = calculateControlPoints(start, end, d).incoming
    const control2 = calculateControlPoints(a, start, end).outgoing
    return { start, control1, control2, end, startWidth, endWidth }
  }

  private nextWidth(from: StrokePoint, to: StrokePoint, { pressure, tiltX, tiltY, isEndOfStroke }: StrokePoint) {
    const { minWidth, maxWidth, velocityFilterWeight: weight } = this.style
    if (this.nib.pentype === penTypes.touch || minWidth === maxWidth) return maxWidth
    const speed = to.time === from.time ? 0 : distance(from, to) / (to.time - from.time)
    const velocity = (this.lastVelocity = weight * speed + (1 - weight) * this.lastVelocity)
    const tilt = 1 - 0.4 * Math.min(Math.max(Math.abs(tiltX), Math.abs(tiltY)) / 90, 1)
    let width = Math.max(minWidth, Math.min(maxWidth, (maxWidth * (0.5 + pressure) * tilt) / (velocity + 1)))
    if (isEndOfStroke && velocity > 0.1) width *= 1 - Math.min(velocity / 2, 1)
    return (this.nib.smoothedWidth = 0.7 * (this.nib.smoothedWidth ?? width) + 0.3 * width)
  }
}

/** Returns the curves of a stored stroke, as they were drawn. A dot has none. */
export function replayCurves(group: StrokeGroup, nib: Nib): StrokeCurve[] {
  const tracer = new CurveTracer(group, nib)
  const curves = group.points.map((point) => tracer.add(point))
  return [...curves, tracer.finish()].filter((curve) => curve !== undefined)
}

/**
 * Returns a stroke at another resolution, with the nib that renders it there. Widths follow the horizontal factor, and so
 * does the time, since the widths depend on the speed.
 */
export function scaleStroke(group: StrokeGroup, sx: number, sy: number): [StrokeGroup, Nib] {
  const scaled = {
    ...group,
    dotSize: group.dotSize * sx,
    minWidth: group.minWidth * sx,
    maxWidth: group.maxWidth * sx,
    points: group.points.map((point) => ({ ...point, x: point.x * sx, y: point.y * sy, time: point.time * sx })),
  }
  return [scaled, { ...replayNib(), smoothedWidth: middleWidth(scaled) }]
}

/** A tapped dot with a smaller radius would be overlooked. */
const leastDot = 1.5

interface Pen {
  lineColor: string
  /** the thickness of the ink, as chosen on the slider */
  lineWidth: number
  pentype: number
}

/** Returns the pad's options for the pen that the user chose. */
export function penOptions({ lineColor, lineWidth, pentype }: Pen) {
  const maxWidth = Math.max(Math.round(lineWidth / 2), 1)
  const minWidth = pentype === penTypes.tablet ? 1 : maxWidth
  return { penColor: lineColor, minWidth, maxWidth, dotSize: Math.max(leastDot, (minWidth + maxWidth) / 2), pentype }
}
