import { clamp } from '../../records/clamp'
import { distance, type StrokePoint } from './strokes'

/** How long a finger waits for a second one before it draws, in milliseconds. */
const secondFingerDelay = 100
/** A finger that moves less than this many pixels may be a resting hand. */
const restingDistance = 6
/** A hand that comes to rest slides no farther than this, in pixels. */
const slidingDistance = 40
const maxTilt = 60

export interface StrokeHandlers {
  begin(point: StrokePoint): void
  move?(point: StrokePoint): void
  /** `point` is missing when the stroke ended without a release of its own pointer. */
  end?(point?: StrokePoint): void
  /** Takes the stroke back: a hand drew it as it came to rest. Without this function it ends. */
  cancel?(): void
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

/** A pointer on the element, with the samples that it has not drawn yet. */
interface Pointer {
  press: PointerEvent
  held?: StrokePoint[]
}

/**
 * Reports the strokes of mouse, pen and finger on an element, with every coalesced sample, until `signal` aborts. A finger's
 * samples are held back for a moment, so that a gesture of two fingers draws nothing. With `immediate` they are held only until
 * it moves: the finger that moves writes, whether a hand came to rest on the pad before it or after it.
 */
export function followStroke(element: HTMLElement, handlers: StrokeHandlers, signal: AbortSignal, immediate = false) {
  /** The stroke under way. `length` is how far it has gone, without the trembling of a finger that rests. */
  let stroke:
    (Pointer & { listening: AbortController; timer?: number; paused?: boolean; last: StrokePoint; length: number }) | undefined

  /** The other fingers, any of which may turn out to be the one that writes. `since` is the stroke's length as they came. */
  const others = new Map<number, Required<Pointer> & { since: number }>()

  const pointsOf = (event: PointerEvent) => {
    const area = element.getBoundingClientRect()
    const samples = event.getCoalescedEvents?.() ?? []
    return (samples.length ? samples : [event]).map((sample) => toPoint(sample, area))
  }

  function draw(point: StrokePoint) {
    const step = distance(stroke!.last, point)
    if (step > restingDistance / 2) Object.assign(stroke!, { last: point, length: stroke!.length + step })
    handlers.move?.(point)
  }

  function begin() {
    const [first, ...rest] = stroke?.held ?? []
    if (!stroke || !first) return
    // A hand may have moved first, so the others can still turn out to be the finger. A pen writes whatever moves beside it.
    if (stroke.press.pointerType !== 'touch') others.clear()
    others.delete(stroke.press.pointerId)
    for (const other of others.values()) other.since = 0
    Object.assign(stroke, { held: undefined, last: first, length: 0 })
    handlers.begin(first)
    rest.forEach(draw)
  }

  /**
   * Ends what has been drawn so far, because another pointer writes. What a hand smeared before that is taken back. A finger that
   * has drawn nothing yet may still write.
   */
  function giveWay() {
    if (!stroke) return
    if (stroke.held) {
      if (immediate) others.set(stroke.press.pointerId, { press: stroke.press, held: stroke.held, since: 0 })
      return
    }
    const isSmear = stroke.press.pointerType === 'touch' && stroke.length <= slidingDistance
    if (isSmear && handlers.cancel) handlers.cancel()
    else handlers.end?.()
    stroke.held = []
  }

  function end(point?: StrokePoint) {
    if (!stroke) return
    const hasBegun = !stroke.held
    clearTimeout(stroke.timer)
    stroke.listening.abort()
    stroke = undefined
    if (hasBegun) handlers.end?.(point)
  }

  /** Returns whether a finger writes, and the stroke under way is that of a hand. */
  function writes({ press, held, since }: Required<Pointer> & { since: number }) {
    const moved = distance(held[0]!, held.at(-1)!)
    if (stroke!.held) return moved > restingDistance
    // A hand covers more of the screen than a finger, where the device can tell.
    if (press.width > 1.5 * stroke!.press.width) return false
    const { length } = stroke!
    return moved > (length > slidingDistance ? slidingDistance : restingDistance) + 1.5 * (length - since)
  }

  function move(event: PointerEvent) {
    if (!stroke) return
    const other = others.get(event.pointerId)
    if (other) {
      other.held.push(...pointsOf(event))
      if (!writes(other)) return
      giveWay()
      Object.assign(stroke, { press: other.press, held: other.held })
      return begin()
    }
    if (event.pointerId !== stroke.press.pointerId || stroke.paused) return
    if (event.pointerType === 'mouse' && !(event.buttons & 1)) return end()
    const points = pointsOf(event)
    const { held } = stroke
    if (!held) return points.forEach(draw)
    held.push(...points)
    if (immediate && distance(held[0]!, held.at(-1)!) > restingDistance) begin()
  }

  function release(event: PointerEvent) {
    others.delete(event.pointerId)
    if (stroke?.paused) return end()
    if (event.pointerId !== stroke?.press.pointerId) return
    // A cancelled pointer has no position.
    if (event.type === 'pointercancel') return end()
    begin()
    end(toPoint(event, element.getBoundingClientRect()))
  }

  function press(event: PointerEvent) {
    const isFinger = event.pointerType === 'touch'
    const held = [toPoint(event, element.getBoundingClientRect())]
    if (stroke && isFinger && !(immediate && stroke.held)) {
      // A hand that rests beside a pen does not disturb it.
      if (stroke.press.pointerType !== 'touch') return
      if (immediate) return void others.set(event.pointerId, { press: event, held, since: stroke.length })
      if (stroke.held) return end()
      stroke.paused = true
      return
    }
    if (event.button !== 0 || !(event.isPrimary || (isFinger && immediate))) return
    // A hand that rested through the last stroke doesn't take part in this one.
    if (!stroke) others.clear()
    giveWay()
    end()
    stroke = { press: event, listening: new AbortController(), held, last: held[0]!, length: 0 }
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
