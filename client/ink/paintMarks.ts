import type { Box } from '../kit/box'
import { type Context, paintCoat, seenArea } from './paintStrokes'
import { type Figure, lineTypes, polyline } from './shapes'
import { overlap, type Point } from './strokes'

/** Paints in display pixels, on the screen as well as on the bitmap. */
export type Mark = (context: Context) => void

export interface LineStyle {
  lineColor: string
  lineWidth: number
  /** see `lineTypes` */
  linetype: number
  /** shapes erase instead of painting */
  erase0: boolean
}

/** Sets a line type. A dash is `dash` line widths long; a hairline gets wider gaps, which would otherwise blur away. */
export function setLineType(context: Context, linetype: number, dash: number, isHairline: boolean) {
  const gap = context.lineWidth * (isHairline ? 2 : 1)
  context.lineCap = linetype === lineTypes.dotted ? 'round' : 'butt'
  context.setLineDash(
    linetype === lineTypes.dashed ? [dash * context.lineWidth, gap] : linetype === lineTypes.dotted ? [0, 2 * gap] : [],
  )
}

/** Paints a figure that lies inside `area`. */
export function paintFigure(
  context: Context,
  figure: Figure,
  { lineColor, lineWidth, linetype, erase0 }: LineStyle,
  area: Box,
  dash = 4,
) {
  const { a, b } = context.getTransform()
  context.globalCompositeOperation = erase0 ? 'destination-out' : 'source-over'
  paintCoat(context, erase0 ? '#000' : lineColor, area, (coat, colour) => {
    coat.strokeStyle = coat.fillStyle = colour
    coat.lineWidth = lineWidth
    // oxlint-disable-next-line unicorn/no-array-fill-with-reference-type -- a canvas is no array
    coat.fill(new Path2D(figure.fill))
    coat.stroke(new Path2D(figure.solid))
    setLineType(coat, linetype, dash, lineWidth * Math.hypot(a, b) === 1)
    coat.stroke(new Path2D(figure.line))
  })
}

/** Erases along a path. A weak eraser, whose strength is below 1, leaves a dab at each of its points. */
export function eraseAlong(context: Context, path: Point[], diameter: number, strength: number) {
  Object.assign(context, { globalCompositeOperation: 'destination-out', lineCap: 'round', lineJoin: 'round' })
  if (strength < 1) return path.forEach(dabber(context, diameter / 2, strength))
  const { x, y } = path.at(-1)!
  context.lineWidth = diameter
  context.strokeStyle = '#000'
  // A path without a length would leave nothing.
  context.stroke(new Path2D(polyline(...path, { x: x + 0.01, y })))
}

/** Returns what paints a dab, which fades from the middle to nothing at the rim. Dabs add up where they cover each other. */
function dabber(context: Context, radius: number, strength: number) {
  const seen = seenArea(context)
  const fading = context.createRadialGradient(0, 0, 0, 0, 0, radius)
  fading.addColorStop(0, `rgba(0,0,0,${strength})`)
  fading.addColorStop(1, 'rgba(0,0,0,0)')
  context.fillStyle = fading
  return ({ x, y }: Point) => {
    const square = { left: x - radius, top: y - radius, width: 2 * radius, height: 2 * radius }
    if (!overlap(square, seen)) return
    context.translate(x, y)
    context.fillRect(-radius, -radius, 2 * radius, 2 * radius)
    context.translate(-x, -y)
  }
}

/** Returns a mark that paints with its origin at the centre of a box, turned with it. */
export const inBox =
  ({ left, top, width, height, angle = 0 }: Box, paint: Mark): Mark =>
  (context) => {
    context.translate(left + width / 2, top + height / 2)
    context.rotate((angle * Math.PI) / 180)
    paint(context)
  }

/** Returns the area that a box takes up when it is turned, with a margin around it. */
export function turnedArea({ left, top, width, height, angle }: Box, margin = 1): Box {
  const [x, y] = angle ? [Math.hypot(width, height), Math.hypot(width, height)] : [width, height]
  return {
    left: left + (width - x) / 2 - margin,
    top: top + (height - y) / 2 - margin,
    width: x + 2 * margin,
    height: y + 2 * margin,
  }
}

/** Paints a mark on a canvas that stands for `size` display pixels, and leaves the context as it was. */
export function paintScaled(context: Context, size: { width: number; height: number }, mark: Mark) {
  context.save()
  context.scale(context.canvas.width / size.width, context.canvas.height / size.height)
  mark(context)
  context.restore()
}
