import { fontFamily } from '../../records/fonts'
import type { Box } from '../kit/box'
import { inWorker } from './inWorker'
import type { LineStyle } from './paintMarks'
import { type Painting, toMatrix } from './Painting'
import { createContext, type Drawable, loadPicture, type Size } from './pictures'
import { previewDashes } from './shapes'

export interface TextStyle {
  Ffamily2: string
  /** percent of the pane's width */
  Fsize2: number
  /** line pitch in font sizes */
  lineheightt: number
  Txtcolor: string
  /** the outline, '' for none */
  Txtcolor0: string
}

/** Returns the font of a text with its size in pixels, once it has loaded. */
async function loadFont(text: string, { Fsize2, Ffamily2 }: TextStyle, density: number, paneWidth: number) {
  const size = Math.round((Fsize2 * density * paneWidth) / 100)
  const font = `${size}px ${fontFamily(Ffamily2)}`
  // A font that fails to load leaves the text to the next one of its family.
  await document.fonts.load(font, text).catch(() => undefined)
  return { font, size }
}

/** Returns the room that a text needs on screen. */
export async function textSize(text: string, style: TextStyle, paneWidth: number): Promise<Size> {
  const { font, size } = await loadFont(text, style, 1, paneWidth)
  const context = Object.assign(createContext({ width: 1, height: 1 }), { font })
  const lines = text.split('\n')
  const width = Math.max(...lines.map((line) => context.measureText(line).width))
  // A line ends below its baseline, and the outline lies around it.
  return { width: Math.ceil(width + size / 10), height: Math.ceil(size * (1.3 + style.lineheightt * (lines.length - 1))) }
}

/** Returns a text as a picture of the box, with `density` pixels for each of the display. */
export async function textStamp(text: string, style: TextStyle, box: Size, density: number, paneWidth: number) {
  const { font, size } = await loadFont(text, style, density, paneWidth)
  const context = createContext({ width: box.width * density, height: box.height * density })
  Object.assign(context, { font, fillStyle: style.Txtcolor })
  if (style.Txtcolor0)
    Object.assign(context, {
      strokeStyle: style.Txtcolor0,
      shadowColor: style.Txtcolor0,
      lineWidth: size / 15,
      shadowBlur: size / 15,
    })
  text.split('\n').forEach((line, i) => {
    const baseline = size * (1 + style.lineheightt * i)
    if (style.Txtcolor0) context.strokeText(line, 0, baseline)
    context.fillText(line, 0, baseline)
  })
  return context.canvas
}

/** Returns an SVG picture in the pen's colour, width and line type. Elements that set their own keep them. */
export function svgStamp(source: string, { lineColor, lineWidth, linetype }: LineStyle) {
  const svg = new DOMParser().parseFromString(source, 'image/svg+xml')
  const style = {
    stroke: lineColor,
    fill: lineColor,
    'stroke-width': lineWidth,
    'stroke-dasharray': previewDashes(linetype, lineWidth),
  }
  for (const [name, value] of Object.entries(style)) svg.documentElement.setAttribute(name, String(value))
  return loadPicture(new Blob([new XMLSerializer().serializeToString(svg)], { type: 'image/svg+xml' }))
}

/** Returns the part of a picture under a box, upright and at the picture's density. The picture is shown at `size`. */
export function copyStamp(picture: Painting, size: Size, { left, top, width, height, angle = 0 }: Box) {
  const [kx, ky] = [picture.width / size.width, picture.height / size.height]
  const stamp = { width: Math.max(1, Math.round(width * kx)), height: Math.max(1, Math.round(height * ky)) }
  const matrix = new DOMMatrix()
    .scale(stamp.width / width, stamp.height / height)
    .translate(width / 2, height / 2)
    .rotate(-angle)
    .translate(-left - width / 2, -top - height / 2)
    .scale(1 / kx, 1 / ky)
  return inWorker('transform', picture, stamp, toMatrix(matrix))
}

/**
 * Half the distances, in pixels, of the two copies that each step of a blur averages. Together the steps are close to a Gaussian blur
 * with a standard deviation of 5, the root of the sum of their squares. Safari has no filters on a canvas.
 */
const blurSteps = [0.5, 1.5, 2, 2.5, 3.5]

/** Returns the stamp with a blurred copy of it half over it. */
export function blurStamp(stamp: Drawable) {
  const { width, height } = stamp
  let blurred = stamp
  for (const [x, y] of blurSteps.flatMap((step) => [[step, 0] as const, [0, step] as const])) {
    const average = Object.assign(createContext(stamp), { globalAlpha: 0.5, globalCompositeOperation: 'lighter' })
    average.drawImage(blurred, x, y, width, height)
    average.drawImage(blurred, -x, -y, width, height)
    blurred = average.canvas
  }
  const context = createContext(stamp)
  context.drawImage(stamp, 0, 0, width, height)
  context.globalAlpha = 0.5
  context.drawImage(blurred, 0, 0, width, height)
  return context.canvas
}

export const mirrorAxes = { upsideDown: 1, leftToRight: 2 }

export function mirrorStamp(stamp: Drawable, axis: number) {
  const context = createContext(stamp)
  if (axis === mirrorAxes.upsideDown) context.setTransform(1, 0, 0, -1, 0, stamp.height)
  else context.setTransform(-1, 0, 0, 1, stamp.width, 0)
  context.drawImage(stamp, 0, 0, stamp.width, stamp.height)
  return context.canvas
}
