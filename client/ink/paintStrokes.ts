import type { Box } from '../kit/box'
import { splitOpacity } from './floodFill'
import { createContext } from './pictures'
import {
  curveArea,
  curveLength,
  dotRadius,
  type Nib,
  overlap,
  type Point,
  positionAt,
  replayCurves,
  replayNib,
  strokeArea,
  type StrokeCurve,
  type StrokeGroup,
  transformBox,
} from './strokes'

export type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/** Returns the area that the canvas shows, in the pixels that are painted with. */
export function seenArea(context: Context) {
  const { width, height } = context.canvas
  return transformBox({ left: 0, top: 0, width, height }, context.getTransform().inverse())
}

/**
 * Paints in one coat: where a translucent colour covers itself, it gets no darker. All must lie inside `area`. `paint` gets
 * the canvas and the colour to paint with.
 */
export function paintCoat(context: Context, colour: string, area: Box, paint: (context: Context, colour: string) => void) {
  const [opaque, opacity] = splitOpacity(colour)
  if (opacity === 1) return paint(context, colour)
  const toCanvas = context.getTransform()
  const [kx, ky] = [Math.hypot(toCanvas.a, toCanvas.b), Math.hypot(toCanvas.c, toCanvas.d)]
  const seen = seenArea(context)
  // Whole pixels, or the coat would be blurred.
  const [left, top] = [Math.max(area.left, seen.left) * kx, Math.max(area.top, seen.top) * ky].map(Math.floor) as [number, number]
  const right = Math.ceil(Math.min(area.left + area.width, seen.left + seen.width) * kx)
  const bottom = Math.ceil(Math.min(area.top + area.height, seen.top + seen.height) * ky)
  if (right <= left || bottom <= top) return
  const coat = createContext({ width: right - left, height: bottom - top })
  coat.setTransform(kx, 0, 0, ky, -left, -top)
  paint(coat, opaque)
  context.globalAlpha = opacity
  context.drawImage(coat.canvas, left / kx, top / ky, (right - left) / kx, (bottom - top) / ky)
  context.globalAlpha = 1
}

export function applyStyle(context: Context, colour: string) {
  context.fillStyle = context.strokeStyle = colour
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

/**
 * Returns what paints a stored stroke. It begins with its dot, as it did under the pen, so that a short dab is never lost. A
 * long stroke is painted on many small canvases, so on each only the curves that it shows.
 */
export function strokeMark(group: StrokeGroup, nib = replayNib()) {
  const [first] = group.points
  const whole = strokeArea(group)
  const curves = replayCurves(group, nib).map((curve) => ({ curve, area: curveArea(curve, group.maxWidth) }))
  return (context: Context) => {
    const seen = seenArea(context)
    if (!first || !overlap(whole, seen)) return
    context.globalCompositeOperation = group.compositeOperation
    paintCoat(context, group.penColor, whole, (coat, penColor) => {
      applyStyle(coat, penColor)
      paintDot(coat, first, dotRadius(group))
      for (const { curve, area } of curves) if (overlap(area, seen)) paintCurve(coat, curve, group.maxWidth)
    })
  }
}

export const paintStroke = (context: Context, group: StrokeGroup, nib?: Nib) => strokeMark(group, nib)(context)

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
