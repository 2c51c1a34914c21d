import type { Box } from '../kit/box'
import { readColour } from '../kit/colour'

export type Rgba = [red: number, green: number, blue: number, alpha: number]

/** Returns the channels of a colour text, each from 0 to 255. */
export function toRgba(colour: string): Rgba {
  if (!colour.startsWith('#')) {
    const [red = 0, green = 0, blue = 0, alpha = 1] = colour.match(/[\d.]+/g)?.map(Number) ?? []
    return [red, green, blue, Math.trunc(255 * alpha)]
  }
  const digits = (readColour(colour)?.hex ?? '#000000') + (colour.slice(7) || 'ff')
  return [1, 3, 5, 7].map((at) => Number.parseInt(digits.slice(at, at + 2), 16)) as Rgba
}

/** Returns a colour without its transparency, and its opacity from 0 to 1. */
export function splitOpacity(colour: string): [opaque: string, opacity: number] {
  const [red, green, blue, alpha] = toRgba(colour)
  return alpha === 255 ? [colour, 1] : [`rgb(${red},${green},${blue})`, alpha / 255]
}

export const toColour = ([red, green, blue, alpha = 0]: Iterable<number>) =>
  `rgba(${red},${green},${blue},${(alpha / 255).toFixed(2)})`

/**
 * Fills the pixels connected to (x, y) whose four channels together differ from that pixel's by at most `tolerance`. It
 * works row by row and paints each pixel once. Returns the area that holds all that changed, or undefined when nothing did.
 */
export function floodFill(
  image: Pick<ImageData, 'data' | 'width' | 'height'>,
  x: number,
  y: number,
  colour: Rgba,
  tolerance: number,
): Box | undefined {
  const { data, width, height } = image
  if (x < 0 || y < 0 || x >= width || y >= height) return undefined
  const pixels = new Int32Array(data.buffer)
  const fill = new Int32Array(Uint8ClampedArray.from(colour).buffer)[0]!
  const seed = pixels[y * width + x]!
  if (seed === fill) return undefined
  const painted = new Uint8Array(pixels.length)

  function belongs(at: number) {
    if (painted[at]) return false
    const pixel = pixels[at]!
    if (pixel === seed) return true
    let difference = 0
    for (let shift = 0; shift < 32; shift += 8) difference += Math.abs(((pixel >> shift) & 255) - ((seed >> shift) & 255))
    return difference <= tolerance
  }

  let [left, top, right, bottom] = [x, y, x, y]
  const stack = [y * width + x]
  /** Pushes the first pixel of each run that belongs to the area. */
  function pushRuns(from: number, to: number) {
    for (let at = from, inRun = false; at < to; at++) {
      const wasInRun = inRun
      inRun = belongs(at)
      if (inRun && !wasInRun) stack.push(at)
    }
  }

  while (stack.length) {
    let from = stack.pop()!
    if (painted[from]) continue
    const row = from - (from % width)
    let to = from + 1
    while (from > row && belongs(from - 1)) from--
    while (to < row + width && belongs(to)) to++
    pixels.fill(fill, from, to)
    painted.fill(1, from, to)
    ;[left, right] = [Math.min(left, from - row), Math.max(right, to - 1 - row)]
    ;[top, bottom] = [Math.min(top, row / width), Math.max(bottom, row / width)]
    if (row > 0) pushRuns(from - width, to - width)
    if (row + width < pixels.length) pushRuns(from + width, to + width)
  }
  return { left, top, width: right - left + 1, height: bottom - top + 1 }
}
