import { clamp } from '../../records/clamp'
import { distance, type StrokePoint } from './strokes'

/** How long a finger waits for a second one before it draws, in milliseconds. */
const secondFingerDelay = 100
/** A finger that moves less than this many pixels may be a resting hand. */
const restingDistance = 6
const maxTilt = 60

export interface StrokeHandlers {
  begin(point: StrokePoint): void
  move?(point: StrokePoint): void
  /** `point` is missing when the stroke ended without a release of its own pointer. */
  end?(point?: StrokePoint): void
}

function toPoint(event: PointerEvent, { left, top }: DOMRect): StrokePoint {
  const tilt = (degrees = 0) => (event.pointerType === 'pen' ? clamp(degrees, -maxTilt, maxTilt) : 0)
  return {
    x: event.clientX - left,
    y: event.clientY - top,
    pressure: event.pointerType === 'mouse' ? 1 : clamp(event.pressure, 0, 1) || 1,
    tiltX: tilt(event.tiltX),
    tiltY: tilt(event.tiltY),
    time: performance.timeOrigin + event.timeStamp,
    isEndOfStroke: false,
  }
}

/**
 * Reports the strokes of mouse, pen and finger on an element, with every coalesced sample, until `signal` aborts. A finger's
 * samples are held back for a moment, so that a gesture of two fingers draws nothing. With `immediate` they are held only until
 * it moves: the finger that moves writes, whether a hand came to rest on the pad before it or after it.
 */
export function followStroke(element: HTMLElement, handlers: StrokeHandlers, signal: AbortSignal, immediate = false) {
  /** The stroke under way. `held` are the samples of a finger that has not begun to draw. */
  let stroke:
    { press: PointerEvent; listening: AbortController; held?: StrokePoint[]; timer?: number; paused?: boolean } | undefined

  /** the other fingers that have not moved yet, with their samples */
  const resting = new Map<number, { press: PointerEvent; held: StrokePoint[] }>()

  function begin() {
    const [first, ...rest] = stroke?.held ?? []
    if (!stroke || !first) return
    resting.clear()
    stroke.held = undefined
    handlers.begin(first)
    for (const point of rest) handlers.move?.(point)
  }

  function end(point?: StrokePoint) {
    if (!stroke) return
    const hasBegun = !stroke.held
    clearTimeout(stroke.timer)
    stroke.listening.abort()
    stroke = undefined
    if (hasBegun) handlers.end?.(point)
  }

  function move(event: PointerEvent) {
    const other = resting.get(event.pointerId)
    if (other && stroke?.held) {
      if (distance(other.held[0]!, toPoint(event, element.getBoundingClientRect())) <= restingDistance) return
      // This finger writes, and the one that came after it belongs to the hand.
      Object.assign(stroke, other)
    }
    if (event.pointerId !== stroke?.press.pointerId || stroke.paused) return
    if (event.pointerType === 'mouse' && !(event.buttons & 1)) return end()
    const area = element.getBoundingClientRect()
    const samples = event.getCoalescedEvents?.() ?? []
    for (const sample of samples.length ? samples : [event]) {
      if (stroke?.held) stroke.held.push(toPoint(sample, area))
      else handlers.move?.(toPoint(sample, area))
    }
    const { held } = stroke
    if (immediate && held && distance(held[0]!, held.at(-1)!) > restingDistance) begin()
  }

  function release(event: PointerEvent) {
    resting.delete(event.pointerId)
    if (stroke?.paused) return end()
    if (event.pointerId !== stroke?.press.pointerId) return
    // A cancelled pointer has no position.
    if (event.type === 'pointercancel') return end()
    begin()
    end(toPoint(event, element.getBoundingClientRect()))
  }

  function press(event: PointerEvent) {
    const isFinger = event.pointerType === 'touch'
    const isResting = immediate && stroke?.held
    if (stroke && isFinger && !isResting) {
      // A hand that rests beside the pen does not disturb it.
      if (immediate || stroke.press.pointerType !== 'touch') return
      if (stroke.held) return end()
      stroke.paused = true
      return
    }
    if (event.button !== 0 || !(event.isPrimary || (isFinger && immediate))) return
    if (stroke?.held && isResting) resting.set(stroke.press.pointerId, { press: stroke.press, held: stroke.held })
    end()
    stroke = { press: event, listening: new AbortController(), held: [toPoint(event, element.getBoundingClientRect())] }
    const options = { signal: stroke.listening.signal }
    addEventListener('pointermove', move, options)
    addEventListener('pointerup', release, options)
    addEventListener('pointercancel', release, options)
    if (!isFinger) begin()
    else if (!immediate) stroke.timer = window.setTimeout(begin, secondFingerDelay)
  }

  element.style.touchAction = element.style.userSelect = 'none'
  element.addEventListener('pointerdown', press, { signal })
  // Otherwise the browser takes a quick stroke for a fling, and spends the next tap on stopping it.
  element.addEventListener('touchmove', (event) => event.cancelable && event.preventDefault(), { signal })
  signal.addEventListener('abort', () => end())
}
