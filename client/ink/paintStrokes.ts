import {
  curveLength,
  dotRadius,
  type Nib,
  type Point,
  positionAt,
  replayCurves,
  type StrokeCurve,
  type StrokeGroup,
  type StrokeStyle,
} from './strokes'

export type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

export function applyStyle(context: Context, { penColor, compositeOperation }: StrokeStyle) {
  context.fillStyle = context.strokeStyle = penColor
  context.globalCompositeOperation = compositeOperation
  context.lineCap = context.lineJoin = 'round'
}

export function paintDot(context: Context, { x, y }: Point, radius: number) {
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.fill()
}

/** Paints a curve as a run of discs. At a constant width a line with round caps covers the same pixels much faster. */
export function paintCurve(context: Context, curve: StrokeCurve, maxWidth: number) {
  const { start, control1, control2, end, startWidth, endWidth } = curve
  context.beginPath()
  if (startWidth === endWidth && endWidth > 0) {
    context.lineWidth = 2 * Math.min(endWidth, maxWidth)
    context.moveTo(start.x, start.y)
    context.bezierCurveTo(control1.x, control1.y, control2.x, control2.y, end.x, end.y)
    return context.stroke()
  }
  const steps = 2 * Math.ceil(curveLength(curve))
  for (let i = 0; i < steps; i++) {
    const t = i / steps
    const { x, y } = positionAt(curve, t)
    context.moveTo(x, y)
    context.arc(x, y, Math.min(startWidth + t ** 3 * (endWidth - startWidth), maxWidth), 0, 2 * Math.PI)
  }
  context.fill()
}

/** Paints a stored stroke. It begins with its dot, as it did under the pen, so that a short dab is never lost. */
export function paintStroke(context: Context, group: StrokeGroup, nib: Nib) {
  if (!group.points[0]) return
  applyStyle(context, group)
  paintDot(context, group.points[0], dotRadius(group))
  for (const curve of replayCurves(group, nib)) paintCurve(context, curve, group.maxWidth)
}

const escape = (text: string) => text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)

/** Returns strokes as SVG markup. */
export function strokesToSvg(groups: StrokeGroup[], nib: Nib, width: number, height: number, background = '') {
  const at = ({ x, y }: Point) => `${x.toFixed(3)},${y.toFixed(3)}`
  const elements = groups.flatMap((group) => {
    const colour = escape(group.penColor)
    const paths = replayCurves(group, nib).map(
      ({ start, control1, control2, end, endWidth }) =>
        `<path d="M ${at(start)} C ${at(control1)} ${at(control2)} ${at(end)}" stroke-width="${(2.25 * endWidth).toFixed(3)}" stroke="${colour}" fill="none" stroke-linecap="round"/>`,
    )
    const first = group.points[0]
    return paths.length || !first ? paths : `<circle r="${dotRadius(group)}" cx="${first.x}" cy="${first.y}" fill="${colour}"/>`
  })
  const ground = background && `<rect width="100%" height="100%" fill="${escape(background)}"/>`
  return `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" viewBox="0 0 ${width} ${height}" width="${width}" height="${height}">${ground}${elements.join('')}</svg>`
}
