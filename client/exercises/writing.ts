import { paintStroke } from '../ink/paintStrokes'
import type { Size } from '../ink/pictures'
import { areaOf, penOptions, penTypes, scaleStroke, type StrokeGroup } from '../ink/strokes'

/** Returns the state of a blank writing pad: its pen, its eraser's diameter, and its strokes. Widths are in pixels. */
export const newWriting = () => ({
  pentype: penTypes.touch,
  lineWidth: 16,
  lineWidthe: 32,
  lineColor: '#000000',
  strokes: [] as StrokeGroup[],
})
export type Writing = ReturnType<typeof newWriting>

/** Returns strokes at the size at which all of their ink fits a pad. Those that fit keep theirs. */
export function fitStrokes(strokes: StrokeGroup[], { width, height }: Size): StrokeGroup[] {
  const ink = strokes.filter(isInk)
  const area = areaOf(
    ink.flatMap(({ points }) => points),
    Math.max(...ink.map(({ maxWidth }) => maxWidth)),
  )
  const scale = Math.min(width / (area.left + area.width), height / (area.top + area.height))
  return scale < 1 ? strokes.map((group) => scaleStroke(group, scale, scale)[0]) : strokes
}

/** Returns the pad's options. The eraser is a pen that takes ink away, so its strokes can be undone like any other. */
export function padOptions({ pentype, lineWidth, lineWidthe, lineColor }: Writing) {
  const erases = pentype === penTypes.eraser
  const pen = penOptions(
    erases ? { pentype: penTypes.touch, lineWidth: lineWidthe, lineColor: '#000' } : { pentype, lineWidth, lineColor },
  )
  return { ...pen, compositeOperation: erases ? 'destination-out' : 'source-over' } as const
}

/** The recogniser gets characters of about this size in lines of this thickness, in pixels. Ink of a thick pen runs together. */
const [characterSize, lineWidth] = [80, 4]

export const isInk = ({ compositeOperation }: StrokeGroup) => compositeOperation === 'source-over'

/** Returns the writing as a PNG data URL for the recogniser, given the number of characters that were asked. */
export function legiblePicture(strokes: StrokeGroup[], characters: number): string {
  const { left, top, width, height } = areaOf(
    strokes.filter(isInk).flatMap(({ points }) => points),
    0,
  )
  // Neither a 一 nor a dot has a height of its own.
  const writtenSize = Math.max(Math.sqrt((width * height) / characters), Math.max(width, height) / characters, characterSize / 8)
  const scale = characterSize / writtenSize
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: width * scale + 2 * lineWidth, height: height * scale + 2 * lineWidth })
  const context = canvas.getContext('2d')!
  context.setTransform(scale, 0, 0, scale, lineWidth - left * scale, lineWidth - top * scale)
  const radius = lineWidth / 2 / scale
  const thin = { penColor: '#000', minWidth: radius, maxWidth: radius, dotSize: radius }
  for (const stroke of strokes) paintStroke(context, isInk(stroke) ? { ...stroke, ...thin } : stroke)
  return canvas.toDataURL()
}
