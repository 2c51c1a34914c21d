import type { Face } from '../../records/boxes'
import { fontFamily } from '../../records/fonts'
import type { Item } from '../../records/item'
import { type Item0, pictureFits, uses } from '../../records/item0'
import type { Lesson } from '../../records/lesson'
import { type Pane, panePixels, round } from './geometry'

export type Style = Record<string, string | number | undefined>
export type { Face }

const defaultFont = '缺省字体'
/** Returns the first family that is set; the default face of the lesson counts as none. */
export const familyOf = (...families: string[]) => fontFamily(families.find((family) => family && family !== defaultFont) ?? '')

/** Returns an outline for text, made of four shadows at a distance of `d` pixels. */
export const outline = (colour: string, d: number) =>
  colour ? { textShadow: [`${d}px 0`, `${-d}px 0`, `0 ${-d}px`, `0 ${d}px`].map((at) => `${at} ${d}px ${colour}`).join() } : {}

/** Returns the style of the number on an element or answer. `size` is in percent of the pane's width. */
export function numberStyle(pane: Pane, size: number, color: string, outlineColour: string): Style {
  const { vw2px } = panePixels(pane)
  return { color, fontSize: `${vw2px(size)}px`, ...outline(outlineColour, vw2px(size / 20)) }
}

/** Chinese characters reach this far below the baseline, from which the distance of an underline is counted. */
const descent = '0.14em'
/** Returns the style of an underline, `offset` pixels below the text. */
export function underline(kind: string, colour: string, offset: number): Style {
  if (!kind || kind === 'none') return {}
  return {
    // Safari refuses a `text-decoration` that names all three.
    textDecorationLine: 'underline',
    textDecorationStyle: kind,
    textDecorationColor: colour,
    textUnderlineOffset: `calc(${descent} + ${offset}px)`,
  }
}

const border = (width: number, kind: string, colour: string) => (Number(width) ? `${width}px ${kind} ${colour}` : undefined)

const box = (element: Item0, face: Face) =>
  face
    ? { left: element.Left1, top: element.Top1, width: element.Width1, height: element.Height1, angle: element.Angle1 }
    : { left: element.Left0, top: element.Top0, width: element.Width0, height: element.Height0, angle: element.Angle0 }

/** Returns the style of a face's box. The box ignores the pointer; its content takes it. */
export function boxStyle(pane: Pane, element: Item0, face: Face): Style {
  const { vw2px2 } = panePixels(pane)
  const { left, top, width, height, angle } = box(element, face)
  return {
    position: 'absolute',
    left: `${vw2px2(left)}px`,
    top: `${vw2px2(top)}px`,
    width: `${vw2px2(width)}px`,
    height: `${vw2px2(height)}px`,
    rotate: angle ? `${angle}deg` : undefined,
    zIndex: element.Zindex,
    pointerEvents: 'none',
  }
}

/** Above 0 a picture fades towards its edges, below 0 towards its middle; in percent. */
function fading(blur: number): Style {
  const n = Math.abs(blur)
  if (!n) return {}
  if (blur < 0) return { maskImage: `radial-gradient(ellipse, transparent ${100 - 2 * n}%, #000 ${100 - n}%)` }
  const steps = `transparent, #000 ${n}%, #000 ${100 - n}%, transparent`
  return { maskImage: `linear-gradient(90deg, ${steps}), linear-gradient(${steps})`, maskComposite: 'intersect' }
}

const alignmentFactor = (alignment: string) =>
  alignment === 'left' || alignment === 'top' ? 0 : alignment === 'right' || alignment === 'bottom' ? 1 : 0.5

/** Returns the style of the frame of a face's picture or video inside its box. */
export function pictureStyle(pane: Pane, element: Item0, face: Face): Style {
  const { vw2px2 } = panePixels(pane)
  const size = box(element, face)
  const [w, h] = [vw2px2(size.width), vw2px2(size.height)]
  const b = Number(element.Picbwidth)
  const { Picwidth, Picheight } = element
  let [width, height] = [w, h]
  if (element.Zoom === pictureFits.contain && Picwidth && Picheight) {
    if (Picwidth / Picheight > w / h) height = (Picheight * w) / Picwidth
    else width = (Picwidth * h) / Picheight
  }
  return {
    position: 'absolute',
    boxSizing: 'content-box',
    left: `${round(-b + (w - width) * alignmentFactor(element.Bgx))}px`,
    top: `${round(-b + (h - height) * alignmentFactor(element.Bgy))}px`,
    width: `${round(width)}px`,
    height: `${round(height)}px`,
    border: border(b, element.Picbstyle, element.Picbcolor),
    backgroundColor: element.Picbgcolor || undefined,
    ...(element.Static === uses.hand ? {} : fading(Number(element.Picblur))),
  }
}

/** Returns the style of a picture that repeats in one row. Both faces repeat the main picture. */
export function stripStyle(pane: Pane, element: Item0, face: Face, location: string): Style {
  const { vw2px } = panePixels(pane)
  const tile = vw2px(face ? element.Fsize1 : element.Fsize0)
  return {
    ...pictureStyle(pane, { ...element, Zoom: pictureFits.stretch, Picblur: 0 }, face),
    backgroundColor: element.Picbgcolor || undefined,
    backgroundImage: `url("${location}")`,
    backgroundRepeat: 'repeat-x',
    backgroundPosition: `${vw2px(element.Bgoffsetx)}px ${vw2px(element.Bgoffsety)}px`,
    backgroundSize: `${tile}px ${round(tile * element.Bgratio)}px`,
  }
}

export interface TextContext {
  lesson: Lesson
  page: Item
  /** pixels between text and underline */
  ulOffset: number
  /** the element was read or answered */
  read?: boolean
}

/** Returns the style of a face's text, which grows downwards with its lines, whatever the box's height. */
export function textStyle(pane: Pane, element: Item0, face: Face, context: TextContext): Style {
  const { vw2px2, letter2px } = panePixels(pane)
  const size = face ? element.Fsize1 : element.Fsize0
  const done = context.read && !face && element.Static <= uses.static ? element.Fcolor40 || context.page.Fcolor40 : ''
  return {
    margin: `${-element.Txtbwidth}px 0 0 ${-element.Txtbwidth}px`,
    // Half a pixel more stops a line that just fits from wrapping through rounding.
    width: `${letter2px(face ? element.Width1 : element.Width0) + 0.5}px`,
    fontFamily: familyOf(element.Ffamily, context.page.Ffamily, context.lesson.Ffamily),
    fontSize: `${letter2px(size)}px`,
    color: done || (face ? element.Fcolor1 : element.Fcolor0) || undefined,
    whiteSpace: Number(element.Whitespace) === 0 ? 'nowrap' : undefined,
    letterSpacing: element.Lspacing ? `${element.Lspacing}em` : undefined,
    textIndent: element.Indent ? `${element.Indent}em` : undefined,
    lineHeight: element.Lheight,
    textAlign: element.Textalign,
    border: border(element.Txtbwidth, element.Txtbstyle, element.Txtbcolor),
    backgroundColor: (face ? element.Txtbgcolor1 : element.Txtbgcolor) || undefined,
    ...outline(face ? element.Fcolor10 : element.Fcolor00, vw2px2(size / 20)),
    ...(face
      ? underline(element.Txtustyle1, element.Txtucolor1, context.ulOffset)
      : underline(element.Txtustyle0, element.Txtucolor0, context.ulOffset)),
  }
}

/** Returns how a page's background picture or video fits the page. */
export const backgroundFit = (page: Item): Style =>
  Number(page.Zoom) === pictureFits.contain
    ? { objectFit: 'contain', objectPosition: `${page.Bgx || 'center'} ${page.Bgy || 'center'}` }
    : { objectFit: 'fill' }

const cssNames = new Map<string, string>()
function cssName(key: string) {
  let name = cssNames.get(key)
  if (!name) cssNames.set(key, (name = key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)))
  return name
}

/** Returns a style as CSS text, which the browser applies in one step. That is faster for hundreds of elements. */
export function css(style: Style): string {
  let text = ''
  for (const key in style) if (style[key] !== undefined) text += `${cssName(key)}:${style[key]};`
  return text
}
