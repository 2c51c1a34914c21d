import type { Box } from '../kit/box'
import { type Context, paintDot } from './paintStrokes'
import { type Figure, lineTypes, polyline } from './shapes'
import type { Point } from './strokes'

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

export function paintFigure(context: Context, figure: Figure, { lineColor, lineWidth, linetype, erase0 }: LineStyle, dash = 4) {
  const { a, b } = context.getTransform()
  context.globalCompositeOperation = erase0 ? 'destination-out' : 'source-over'
  context.strokeStyle = context.fillStyle = erase0 ? '#000' : lineColor
  context.lineWidth = lineWidth
  // oxlint-disable-next-line unicorn/no-array-fill-with-reference-type -- a canvas is no array
  context.fill(new Path2D(figure.fill))
  context.stroke(new Path2D(figure.solid))
  setLineType(context, linetype, dash, lineWidth * Math.hypot(a, b) === 1)
  context.stroke(new Path2D(figure.line))
}

/**
 * Erases a disc. Below full strength the effect fades from the centre to nothing at the rim. At full strength the way from
 * the `previous` disc is erased too, since a fast pointer reports points that lie further apart than a small eraser is wide.
 */
export function eraseDab(context: Context, centre: Point, diameter: number, strength: number, previous?: Point) {
  const fading = context.createRadialGradient(centre.x, centre.y, 0, centre.x, centre.y, diameter / 2)
  fading.addColorStop(0, `rgba(255,255,255,${strength})`)
  fading.addColorStop(1, 'rgba(255,255,255,0)')
  context.globalCompositeOperation = 'destination-out'
  context.fillStyle = strength === 1 ? '#000' : fading
  paintDot(context, centre, diameter / 2)
  if (!previous || strength !== 1) return
  Object.assign(context, { strokeStyle: '#000', lineWidth: diameter, lineCap: 'round' })
  context.stroke(new Path2D(polyline(previous, centre)))
}

/** Returns a mark that paints with its origin at the centre of a box, turned with it. */
export const inBox =
  ({ left, top, width, height, angle = 0 }: Box, paint: Mark): Mark =>
  (context) => {
    context.translate(left + width / 2, top + height / 2)
    context.rotate((angle * Math.PI) / 180)
    paint(context)
  }

/** Paints a mark on a canvas that stands for `size` display pixels, and leaves the context as it was. */
export function paintScaled(context: Context, size: { width: number; height: number }, mark: Mark) {
  context.save()
  context.scale(context.canvas.width / size.width, context.canvas.height / size.height)
  mark(context)
  context.restore()
}
