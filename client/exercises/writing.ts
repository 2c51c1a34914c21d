import { penOptions, penTypes, type StrokeGroup } from '../ink/strokes'

/** Returns the state of a blank writing pad: its pen, its eraser's diameter, and its strokes. Widths are in pixels. */
export const newWriting = () => ({
  pentype: penTypes.touch,
  lineWidth: 16,
  lineWidthe: 32,
  lineColor: '#000000',
  strokes: [] as StrokeGroup[],
})
export type Writing = ReturnType<typeof newWriting>

/** Returns the pad's options. The eraser is a pen that takes ink away, so its strokes can be undone like any other. */
export function padOptions({ pentype, lineWidth, lineWidthe, lineColor }: Writing) {
  const erases = pentype === penTypes.eraser
  const pen = penOptions(
    erases ? { pentype: penTypes.touch, lineWidth: lineWidthe, lineColor: '#000' } : { pentype, lineWidth, lineColor },
  )
  return { ...pen, dotSize: pen.minWidth, compositeOperation: erases ? 'destination-out' : 'source-over' } as const
}
