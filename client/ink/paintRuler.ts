/*
 * Draws a measuring overlay on a canvas, in coordinates that run from 0,0 to the given size;
 * placing and turning it is left to the caller. The exported function lays down the outline first,
 * then the degrees if the scale shows them, then the millimetres line by line, so later ticks
 * cover earlier lines. Where ticks lie comes from the ruler module, while their length, colour and
 * labels are chosen here. The helpers share the context's state: labels rely on the alignment set
 * at the start, and ticks use the line width that the caller has set.
 */
import { common } from '../core/common'
import { setLineType } from './paintMarks'
import { type Context, paintDot } from './paintStrokes'
import type { Size } from './pictures'
import { degreeTicks, onCircle, type RulerScale, type ScaleLine, scaleLines, showsDegrees, ticksOn } from './ruler'
import { ellipse, polyline } from './shapes'
import { distance, type Point } from './strokes'

/** Returns the length and colour of the tick for a count of millimetres or degrees. */
function tickStyle(count: number, hasFifties = true) {
  // Zero is a multiple of 50 too, but falls through to the plain tens, without a dot. With
  // fifties, 150 takes the colour for 50 and 200 the one for 100.
  if (hasFifties && count && count % 50 === 0)
    return { length: 15, colour: count % 100 ? common.linecolort50 : common.linecolort100, hasDot: true }
  if (count % 10 === 0) return { length: 15, colour: common.linecolort10 }
  return count % 5 === 0 ? { length: 10, colour: common.linecolort5 } : { length: 5, colour: common.linecolort1 }
}

const step = ({ x, y }: Point, direction: Point, by: number) => ({ x: x + direction.x * by, y: y + direction.y * by })

function paintTick(context: Context, from: Point, to: Point, colour: string) {
  // The fill colour is set as well because the dot at a tick's tip is painted right after it and
  // sets none of its own.
  context.strokeStyle = context.fillStyle = colour
  context.beginPath()
  context.moveTo(from.x, from.y)
  context.lineTo(to.x, to.y)
  context.stroke()
}

function paintLabel(context: Context, text: number, { x, y }: Point, degrees: number, colour: string, raised = 0) {
  context.save()
  context.translate(x, y)
  context.rotate((degrees * Math.PI) / 180)
  context.fillStyle = colour
  // The text is raised after the rotation, so it moves along its own upright and not the canvas's.
  context.fillText(String(text), 0, -raised)
  context.restore()
}

/** Paints the ellipse, circle, centre lines and diagonals, and the arrow that shows which way is up. */
function paintOutline(context: Context, { width: w, height: h }: Size, penWidth: number) {
  const centre = { x: w / 2, y: h / 2 }
  const lines = [`M0,${h / 2} H${w}`, `M${w / 2},0 V${h}`, `M0,0 L${w},${h}`, `M0,${h} L${w},0`]
  context.save()
  context.strokeStyle = common.linecolort
  context.lineWidth = common.linewidtht
  // This must follow the line width, from which the dashes are measured.
  setLineType(context, common.linetypet, penWidth === 1 ? 2 : 1, penWidth === 1)
  for (const path of [ellipse(centre, w / 2, h / 2), ...lines, ellipse(centre, Math.min(w, h) / 2)])
    context.stroke(new Path2D(path))
  // Drops the dashes and the width again, so that the arrow and all ticks are painted with the
  // caller's line.
  context.restore()

  const at = (x: number, y: number) => ({ x: centre.x + x * w, y: centre.y + y * h })
  const side = (sign: number) => [at(0.03 * sign, 0.125), at(0.03 * sign, -0.125), at(0.1 * sign, -0.125)]
  context.strokeStyle = 'rgba(0, 0, 0, 0.3)'
  context.stroke(new Path2D(`${polyline(...side(-1), at(0, -0.325), ...side(1).toReversed())} Z`))
}

function paintProtractor(context: Context, { width, height }: Size) {
  const centre = { x: width / 2, y: height / 2 }
  const radius = Math.min(width, height) / 2
  // The circle's line is centred on the radius, so its inner edge lies half a line width further
  // in.
  const rim = radius - common.linewidtht / 2
  const shortening = radius > 150 ? 0 : radius > 50 ? 5 : 10
  for (const degrees of degreeTicks(radius)) {
    const { length, colour } = tickStyle(degrees, false)
    paintTick(context, onCircle(centre, rim - 1, degrees), onCircle(centre, rim - length + shortening, degrees), colour)
  }
  if (radius <= 200) return
  context.font = '14px Arial, sans-serif'
  for (let degrees = 0; degrees < 360; degrees += 10) {
    // Labels stand upright in both halves; on the axes the two rings face opposite ways.
    const onAxis = degrees % 90 === 0
    const upright = degrees < 180 ? degrees - 90 : degrees + 90
    const [outer, inner] = onAxis ? [-90 - degrees, 90 + degrees] : [upright, upright]
    // The two rings count in opposite directions: at 30 the outer one reads 330 and the inner one
    // 30. The remainder turns 360 into 0.
    paintLabel(context, (360 - degrees) % 360, onCircle(centre, radius - 25, degrees), outer, 'rgba(100, 100, 100, 0.7)')
    paintLabel(context, degrees, onCircle(centre, radius - 40, degrees), inner, 'rgba(0, 100, 200, 0.6)')
  }
}

function paintMillimetres(context: Context, { width, height }: Size, line: ScaleLine, pixelsPerMm: number) {
  const { from, to, inwards, labelAngle } = line
  // A vector of length 1 at right angles to the line: from 0,0 to 10,0 it is 0,1.
  const across = { x: (from.y - to.y) / distance(from, to), y: (to.x - from.x) / distance(from, to) }
  const shrink = Math.min(width, height) < 100 ? 0.7 : 1
  const hasLabels = (inwards ? (inwards.y ? width : height) : Math.min(width, height)) > 500
  context.font = '15px Arial, sans-serif'
  ticksOn(line, pixelsPerMm).forEach((point, count) => {
    if (!count && !inwards) return
    const { length, colour, hasDot } = tickStyle(count)
    // Lines with an inward direction get ticks on that side only. On others a tick is centred: at
    // a shrink of 0.7, a length of 15 reaches 5.25 pixels to either side.
    const [start, end] = inwards
      ? [step(point, inwards, 1), step(point, inwards, length)]
      : [step(point, across, (-length * shrink) / 2), step(point, across, (length * shrink) / 2)]
    paintTick(context, start, end, colour)
    if (hasDot) for (const tip of inwards ? [end] : [start, end]) paintDot(context, tip, 2)
    if (!hasLabels || !count || count % 10) return
    // Labels count centimetres, so the tick at 50 reads 5.
    if (inwards) paintLabel(context, count / 10, step(point, inwards, inwards.y < 0 ? 23 : 26), labelAngle, colour)
    else paintLabel(context, count / 10, point, labelAngle, colour, 15)
  })
}

/** Paints the ruler and protractor upright, in the colours of the user's settings. The pen's width changes its dashes. */
export function paintRuler(context: Context, size: Size, scale: RulerScale, penWidth: number) {
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  paintOutline(context, size, penWidth)
  if (showsDegrees(scale)) paintProtractor(context, size)
  for (const line of scaleLines(size, scale)) paintMillimetres(context, size, line, scale.pixelsPerMm)
}
