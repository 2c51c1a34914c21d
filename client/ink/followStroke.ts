import { clamp } from '../../records/clamp'
import { rotate } from '../kit/box'
import { holdStill } from './penRest'
import { distance, type Point, type StrokePoint } from './strokes'

/** How long a finger waits for a second one before it draws, in milliseconds. */
const secondFingerDelay = 100
/** A finger that moves less than this many pixels may be a resting hand. */
export const restingDistance = 6
/** A hand that comes to rest slides no farther than this, in pixels. */
export const slidingDistance = 40
const maxTilt = 60

export interface StrokeHandlers {
  begin(point: StrokePoint): void
  move?(point: StrokePoint): void
  /** `point` is missing when the stroke ended without a release of its own pointer. */
  end?(point?: StrokePoint): void
  /** Takes the stroke back: a hand drew it as it came to rest. Without this function it ends. */
  cancel?(): void
}

function toPoint(event: PointerEvent, positionOf: Place): StrokePoint {
  const tilt = (degrees = 0) => (event.pointerType === 'pen' ? clamp(degrees, -maxTilt, maxTilt) : 0)
  return {
    ...positionOf(event),
    pressure: event.pointerType === 'mouse' ? 1 : clamp(event.pressure, 0, 1) || 1,
    tiltX: tilt(event.tiltX),
    tiltY: tilt(event.tiltY),
    time: performance.timeOrigin + event.timeStamp,
    isEndOfStroke: false,
  }
}

/** Turns a position in the window into pixels of an element. */
export type Place = (position: { clientX: number; clientY: number }) => Point

/**
 * Returns where an element lies now, also on a page that is zoomed or turned. A stroke keeps the place that it began on: what
 * moves the element meanwhile doesn't bend it.
 */
export function placeOf(element: HTMLElement): Place {
  const { left, top, width, height } = element.getBoundingClientRect()
  let angle = 0
  for (let node: HTMLElement | null = element; node; node = node.parentElement)
    angle += parseFloat(getComputedStyle(node).rotate) || 0
  const { offsetWidth, offsetHeight } = element
  const [across, down] = rotate(1, 0, angle).map(Math.abs) as [number, number]
  const zoom = width / (offsetWidth * across + offsetHeight * down) || 1
  return ({ clientX, clientY }) => {
    const [x, y] = rotate(clientX - left - width / 2, clientY - top - height / 2, -angle)
    return { x: x / zoom + offsetWidth / 2, y: y / zoom + offsetHeight / 2 }
  }
}

/** Returns the samples of an event, in the pixels of the element at this place. */
export function pointsOf(place: Place, event: PointerEvent) {
  const samples = event.getCoalescedEvents?.() ?? []
  return (samples.length ? samples : [event]).map((sample) => toPoint(sample, place))
}

/** Keeps the browser from scrolling, selecting and zooming on the element, and the page from moving under the pen. */
export function takeGestures(element: HTMLElement, signal: AbortSignal) {
  element.style.touchAction = element.style.userSelect = 'none'
  // Otherwise the browser takes a quick stroke for a fling, and spends the next tap on stopping it.
  element.addEventListener('touchmove', (event) => event.cancelable && event.preventDefault(), { signal })
  element.addEventListener('pointerdown', holdStill, { signal })
}

/**
 * Reports the strokes of mouse, pen and finger on an element, with every coalesced sample, until `signal` aborts. A finger's
 * samples are held back for a moment, so that a gesture of two fingers draws nothing.
 */
export function followStroke(element: HTMLElement, handlers: StrokeHandlers, signal: AbortSignal) {
  /** The stroke under way, with the samples that it has not drawn yet. */
  let stroke:
    | {
        press: PointerEvent
        place: Place
        held?: StrokePoint[]
        listening: AbortController
        timer?: number
        paused?: boolean
        start: StrokePoint
        /** how far it has gone from there */
        reach: number
      }
    | undefined

  function draw(point: StrokePoint) {
    stroke!.reach = Math.max(stroke!.reach, distance(stroke!.start, point))
    handlers.move?.(point)
  }

  function begin() {
    const [first, ...rest] = stroke?.held ?? []
    if (!stroke || !first) return
    stroke.held = undefined
    handlers.begin(first)
    rest.forEach(draw)
  }

  function end(point?: StrokePoint) {
    if (!stroke) return
    const hasBegun = !stroke.held
    clearTimeout(stroke.timer)
    stroke.listening.abort()
    stroke = undefined
    if (hasBegun) handlers.end?.(point)
  }

  /** Ends the stroke, because a pen writes. What a hand smeared before that is taken back. */
  function giveWay() {
    if (stroke && !stroke.held && stroke.press.pointerType === 'touch' && stroke.reach <= slidingDistance && handlers.cancel) {
      handlers.cancel()
      stroke.held = []
    }
    end()
  }

  function move(event: PointerEvent) {
    if (event.pointerId !== stroke?.press.pointerId || stroke.paused) return
    if (event.pointerType === 'mouse' && !(event.buttons & 1)) return end()
    const points = pointsOf(stroke.place, event)
    if (stroke.held) stroke.held.push(...points)
    else points.forEach(draw)
  }

  function release(event: PointerEvent) {
    if (stroke?.paused) return end()
    if (event.pointerId !== stroke?.press.pointerId) return
    // A cancelled pointer has no position.
    if (event.type === 'pointercancel') return end()
    begin()
    end(pointsOf(stroke.place, event).at(-1))
  }

  function press(event: PointerEvent) {
    const isFinger = event.pointerType === 'touch'
    if (stroke && isFinger) {
      // A hand that rests beside a pen does not disturb it.
      if (stroke.press.pointerType !== 'touch') return
      if (stroke.held) return end()
      stroke.paused = true
      return
    }
    if (event.button !== 0 || !event.isPrimary) return
    giveWay()
    const place = placeOf(element)
    const held = pointsOf(place, event)
    stroke = { press: event, place, listening: new AbortController(), held, start: held[0]!, reach: 0 }
    const options = { signal: stroke.listening.signal }
    addEventListener('pointermove', move, options)
    addEventListener('pointerup', release, options)
    addEventListener('pointercancel', release, options)
    if (isFinger) stroke.timer = window.setTimeout(begin, secondFingerDelay)
    else begin()
  }

  element.addEventListener('pointerdown', press, { signal })
  takeGestures(element, signal)
  signal.addEventListener('abort', () => end())
}
