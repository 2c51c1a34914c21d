import { followStroke } from './followStroke'
import { applyStyle, paintCurve, paintDot, paintStroke, strokesToSvg } from './paintStrokes'
import { loadPicture } from './pictures'
import { CurveTracer, distance, dotRadius, penTypes, type StrokeGroup, type StrokePoint, type StrokeStyle } from './strokes'

export interface StrokeSettings extends StrokeStyle {
  /** see `penTypes`; it is not stored with the strokes, so it also applies when they are painted again */
  pentype: number
  /** A point no farther than this many pixels from the last one is dropped. */
  minDistance: number
  backgroundColor: string
  /** On a pad named 'dict' a finger draws at once, without waiting for a second one. */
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
  private current?: { group: StrokeGroup; tracer: CurveTracer }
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
    const handlers = { begin: this.begin, move: this.update, end: this.end }
    followStroke(this.canvas, handlers, this.listening.signal, this.settings.paneName === 'dict')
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
    for (const group of groups) paintStroke(context, group, this.settings)
    this.groups = clear ? [...groups] : [...this.groups, ...groups]
    if (this.current && !this.groups.includes(this.current.group)) this.current = undefined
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
    this.current = { group, tracer: new CurveTracer(group, this.settings) }
    this.update(point)
  }

  private update = (point: StrokePoint) => {
    if (!this.current) return
    if (Number.isNaN(point.x + point.y)) throw new Error(`Point is invalid: (${point.x}, ${point.y})`)
    const { group, tracer } = this.current
    this.emit('beforeUpdateStroke', point)
    const last = group.points.at(-1)
    if (!last || distance(last, point) > this.settings.minDistance) {
      const curve = tracer.add(point)
      applyStyle(this.context, group)
      if (!last) paintDot(this.context, point, dotRadius(group))
      if (curve) paintCurve(this.context, curve, group.maxWidth)
      group.points.push(point)
    }
    this.emit('afterUpdateStroke', point)
  }

  private end = (point?: StrokePoint) => {
    if (!this.current) return
    if (point) {
      this.update({ ...point, isEndOfStroke: true })
      const tail = this.current.tracer.finish()
      if (tail) paintCurve(this.context, tail, this.current.group.maxWidth)
    }
    this.current = undefined
    this.emit('endStroke', point)
  }
}
