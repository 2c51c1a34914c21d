import { fontFaces } from '../../records/fonts'

/** This font is bundled, so it is the same on every device. */
const bundled = fontFaces['楷书']!.family

/**
 * Returns how far the grid moves down to meet the characters of a font, in the unit of `fontFaces`. A device that lacks the font
 * draws another one, whose characters stand elsewhere in their line. So they are measured, unless an administrator has set it.
 */
export function gridOffset(name: string, stored: number): number {
  const face = fontFaces[name]
  if (!face || face.family === bundled || face.grid !== stored) return stored
  const canvas = document.createElement('canvas')
  // The language of the page decides which font `serif` is. A canvas follows it only inside the page.
  document.body.append(canvas)
  const context = canvas.getContext('2d')!
  context.font = `100px ${face.family}`
  const { fontBoundingBoxAscent, fontBoundingBoxDescent, actualBoundingBoxAscent, actualBoundingBoxDescent } =
    context.measureText('永')
  canvas.remove()
  /** how far the middles of the line and of the character lie above the baseline, in hundredths of an em */
  const line = (fontBoundingBoxAscent - fontBoundingBoxDescent) / 2
  const character = (actualBoundingBoxAscent - actualBoundingBoxDescent) / 2
  // At a line height of 1.5 a character in the middle of its line begins a quarter of an em below the top.
  return Math.round(2 * (25 + line - character))
}
