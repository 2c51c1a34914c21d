import type { Box } from '../kit/box'
import { followStroke } from './followStroke'
import { followWriter } from './followWriter'
import { splitOpacity } from './floodFill'
import { applyStyle, paintCurve, paintDot, paintStroke, strokesToSvg } from './paintStrokes'
import { loadPicture } from './pictures'
import {
  CurveTracer,
  distance,
  dotRadius,
  overlap,
  penTypes,
  strokeArea,
  strokeAreas,
  type StrokeGroup,
  type StrokePoint,
  type StrokeStyle,
  wholePixels,
} from './strokes'

export interface StrokeSettings extends StrokeStyle {
  /** see `penTypes` */
  pentype: number
  /** A point no farther than this many pixels from the last one is dropped. */
  minDistance: number
  backgroundColor: string
  /** On a pad named 'dict' one writes with the hand on it, see `followWriter`. */
  paneName: string
}

const defaults: StrokeSettings = {
  penColor: 'black',
  minWidth: 0.5,
  maxWidth: 2.5,
  dotSize: 0,
  pentype: penTypes.touch,
  velocityFilterWeight: 0.7,
  minDistance: 5,
  backgroundColor: 'rgba(0,0,0,0)',
  compositeOperation: 'source-over',
  paneName: '',
}

/**
 * Turns pointer input on a canvas into ink, and keeps the strokes as data. It dispatches 'beginStroke' (cancellable),
 * 'beforeUpdateStroke', 'afterUpdateStroke' and 'endStroke', each with its point as the detail.
 */
export class StrokeEngine extends EventTarget {
  /** The owner may change the settings at any time. */
  readonly settings: StrokeSettings & { smoothedWidth?: number }
  private contextOptions?: CanvasRenderingContext2DSettings
  private groups: StrokeGroup[] = []
  /** The stroke under the pen. A translucent one is drawn opaque on a `coat`, a canvas that is translucent as a whole. */
  private current?: { group: StrokeGroup; tracer: CurveTracer; context: CanvasRenderingContext2D; coat?: HTMLCanvasElement }
  private hasPicture = false
  private listening?: AbortController

  constructor(
    private canvas: HTMLCanvasElement,
    {
      canvasContextOptions,
      ...options
    }: Partial<StrokeSettings> & { canvasContextOptions?: CanvasRenderingContext2DSettings } = {},
  ) {
    super()
    const given = Object.entries(options).filter(([name, value]) => value || (name === 'minDistance' && value === 0))
    this.settings = { ...defaults, ...Object.fromEntries(given) }
    this.contextOptions = canvasContextOptions
    if (options.backgroundColor) this.clear()
    this.on()
  }

  /** The context is made with the first painting, so that a page turns fast with an empty pad on it. */
  private get context() {
    return this.canvas.getContext('2d', this.contextOptions)!
  }

  on() {
    this.off()
    this.listening = new AbortController()
    const handlers = { begin: this.begin, move: this.update, end: this.end, cancel: this.cancel }
    const follow = this.settings.paneName === 'dict' ? followWriter : followStroke
    follow(this.canvas, handlers, this.listening.signal)
  }

  off() {
    this.listening?.abort()
  }

  clear() {
    this.fromData([])
  }

  isEmpty = () => !this.groups.length && !this.hasPicture

  /** Returns the live list of strokes. Clearing starts a new list, so one that was taken before stays whole. */
  toData = () => this.groups

  /** Returns whether the pen is still drawing this stroke. */
  isDrawing = (group: StrokeGroup) => group === this.current?.group

  fromData(groups: StrokeGroup[], { clear = true } = {}) {
    const { context, canvas } = this
    if (clear) {
      context.globalCompositeOperation = 'source-over'
      context.fillStyle = this.settings.backgroundColor
      context.clearRect(0, 0, canvas.width, canvas.height)
      context.fillRect(0, 0, canvas.width, canvas.height)
      this.hasPicture = false
    }
    const { current } = this
    for (const group of groups) if (!current?.coat || group !== current.group) paintStroke(context, group)
    this.groups = clear ? [...groups] : [...this.groups, ...groups]
    if (current && !this.groups.includes(current.group)) this.dropCurrent()
  }

  /** Takes one stroke back. Only the places where it was are painted anew, since a full page would hold up the pen. */
  takeBack(gone?: StrokeGroup) {
    const rest = this.groups.filter((group) => group !== gone)
    if (!gone || this.hasPicture) return this.fromData(rest)
    const { context } = this
    const ratio = context.getTransform().a
    // A clip through a pixel would leave a seam.
    const places = strokeAreas(gone).map((area) => wholePixels(area, ratio))
    const touches = (area: Box) => places.some((place) => overlap(place, area))
    context.save()
    context.beginPath()
    for (const { left, top, width, height } of places) context.rect(left, top, width, height)
    context.clip()
    this.fromData(rest.filter((group) => this.isDrawing(group) || touches(strokeArea(group))))
    context.restore()
    this.groups = rest
  }

  /** Paints a picture, by default over the whole canvas. It does not become part of the strokes. */
  async fromDataURL(url: string, place: Partial<Record<'ratio' | 'width' | 'height' | 'xOffset' | 'yOffset', number>> = {}) {
    const { ratio = devicePixelRatio, xOffset = 0, yOffset = 0 } = place
    const { width = this.canvas.width / ratio, height = this.canvas.height / ratio } = place
    this.hasPicture = true
    this.context.drawImage(await loadPicture(url), xOffset, yOffset, width, height)
  }

  toDataURL(type = 'image/png', quality?: number) {
    return type === 'image/svg+xml' ? `data:${type};base64,${btoa(this.toSVG())}` : this.canvas.toDataURL(type, quality)
  }

  toSVG({ includeBackgroundColor = false } = {}) {
    const { canvas, settings } = this
    const ratio = Math.max(devicePixelRatio, 1)
    const background = includeBackgroundColor ? settings.backgroundColor : ''
    return strokesToSvg(this.groups, settings, canvas.width / ratio, canvas.height / ratio, background)
  }

  private emit = (type: string, detail?: StrokePoint) =>
    this.dispatchEvent(new CustomEvent(type, { detail, cancelable: type === 'beginStroke' }))

  private begin = (point: StrokePoint) => {
    if (!this.emit('beginStroke', point)) return
    const { penColor, dotSize, minWidth, maxWidth, velocityFilterWeight, compositeOperation } = this.settings
    const group = { penColor, dotSize, minWidth, maxWidth, velocityFilterWeight, compositeOperation, points: [] }
    this.groups.push(group)
    this.current = { group, tracer: new CurveTracer(group, this.settings), ...this.createCoat(penColor) }
    this.update(point)
  }

  private createCoat(colour: string) {
    const { canvas, context } = this
    const [, opacity] = splitOpacity(colour)
    if (opacity === 1) return { context }
    const coat = Object.assign(document.createElement('canvas'), { width: canvas.width, height: canvas.height })
    coat.style.cssText = `position: absolute; inset: 0; width: 100%; height: 100%; opacity: ${opacity}; pointer-events: none`
    canvas.after(coat)
    const layer = coat.getContext('2d')!
    layer.setTransform(context.getTransform())
    return { context: layer, coat }
  }

  private dropCurrent() {
    this.current?.coat?.remove()
    this.current = undefined
  }

  private update = (point: StrokePoint, minDistance = this.settings.minDistance) => {
    if (!this.current) return
    if (Number.isNaN(point.x + point.y)) throw new Error(`Point is invalid: (${point.x}, ${point.y})`)
    const { group, tracer, context, coat } = this.current
    this.emit('beforeUpdateStroke', point)
    const last = group.points.at(-1)
    if (!last || distance(last, point) > minDistance) {
      const curve = tracer.add(point)
      applyStyle(context, splitOpacity(group.penColor)[0])
      context.globalCompositeOperation = coat ? 'source-over' : group.compositeOperation
      if (!last) paintDot(context, point, dotRadius(group))
      if (curve) paintCurve(context, curve, group.maxWidth)
      group.points.push(point)
    }
    this.emit('afterUpdateStroke', point)
  }

  private cancel = () => this.takeBack(this.current?.group)

  private end = (point?: StrokePoint) => {
    if (!this.current) return
    if (point) this.update({ ...point, isEndOfStroke: true }, 0)
    const { group, tracer, context, coat } = this.current
    const tail = tracer.finish()
    if (coat) paintStroke(this.context, group)
    else if (tail) paintCurve(context, tail, group.maxWidth)
    this.dropCurrent()
    this.emit('endStroke', point)
  }
}
