import {
  type Place,
  placeOf,
  pointsOf,
  restingDistance,
  slidingDistance,
  type StrokeHandlers,
  takeGestures,
} from './followStroke'
import { distance, type StrokePoint } from './strokes'

/** Whatever touches the pad: a finger, a pen, or the hand that holds it. */
interface Touch {
  press: PointerEvent
  place: Place
  /** all samples, since it may turn out late that it writes */
  points: StrokePoint[]
  /** how far it has gone, without the trembling of a finger that rests */
  length: number
  /** where that was measured last */
  last: StrokePoint
  /** the length of the stroke on the pad when this one came */
  since: number
  /** It lay still when another one began to write, or when that had written. It is a hand, unless it goes farther than one slides. */
  hasRested?: boolean
  isHand?: boolean
}

/** Returns how far something must go to count more than `length`. A hand often slides along with the finger. */
const beyond = (length: number) => restingDistance + 1.5 * length

/**
 * Reports the strokes on a pad that one writes on with the hand resting there. The touch that goes farthest writes, whichever came
 * first, and of two that go equally far the first one. What a hand has smeared as it came to rest is taken back.
 */
export function followWriter(element: HTMLElement, handlers: Required<StrokeHandlers>, signal: AbortSignal) {
  const touches = new Map<number, Touch>()
  /** the one whose stroke is on the pad */
  let live: Touch | undefined

  /**
   * Takes the stroke from the pad. One that was longer than a smear before the other touch came stays there, and is not drawn
   * again.
   */
  function giveWay(since = Infinity) {
    if (!live) return
    if (live.length > slidingDistance && since > 0) {
      handlers.end()
      live.points = [live.last]
    } else handlers.cancel()
    live = undefined
  }

  function show(touch: Touch) {
    giveWay(touch.since)
    live = touch
    for (const other of touches.values()) if (other !== touch) other.hasRested ||= other.length <= restingDistance
    const [first, ...rest] = touch.points
    handlers.begin(first!)
    rest.forEach(handlers.move)
  }

  function finish(touch: Touch, point?: StrokePoint) {
    if (live !== touch) show(touch)
    live = undefined
    handlers.end(point)
    for (const other of touches.values()) {
      // After a short stroke, it may still be the finger that goes on.
      if (touch.length > slidingDistance) other.isHand = true
      Object.assign(other, { hasRested: true, length: 0, since: 0 })
    }
  }

  /** Returns whether a touch has written, though the stroke on the pad is that of another one, or none is there. */
  function hasWritten({ press, length, since }: Touch, isLifted: boolean, hasRested = false) {
    if (!live) return length > (hasRested ? slidingDistance : restingDistance)
    if (live.press.pointerType !== 'touch') return false
    // A hand covers more of the screen than a finger, where the device can tell.
    if (press.width > 1.5 * live.press.width) return false
    if (live.press.width > 1.5 * press.width) return length > restingDistance
    const isLong = live.length > slidingDistance
    if (isLong && since) return length > beyond(live.length - since) + (isLifted ? 0 : slidingDistance)
    if (isLifted) return length > (isLong ? beyond(live.length) : Math.max(live.length, restingDistance))
    return length > beyond(live.length) + (hasRested ? slidingDistance : 0)
  }

  function move(event: PointerEvent) {
    const touch = touches.get(event.pointerId)
    if (!touch || touch.isHand) return
    if (event.pointerType === 'mouse' && !(event.buttons & 1)) return release(event)
    const points = pointsOf(touch.place, event)
    for (const point of points) {
      const step = distance(touch.last, point)
      if (step > restingDistance / 2) Object.assign(touch, { last: point, length: touch.length + step })
    }
    touch.points.push(...points)
    if (touch === live) points.forEach(handlers.move)
    else if (hasWritten(touch, false, touch.hasRested)) show(touch)
  }

  function release(event: PointerEvent) {
    const touch = touches.get(event.pointerId)
    if (!touch) return
    touches.delete(event.pointerId)
    // A cancelled pointer has no position.
    const point = event.type === 'pointerup' ? pointsOf(touch.place, event).at(-1) : undefined
    if (touch === live) return finish(touch, point)
    if (touch.isHand) return
    // A hand that leaves is no dot, and neither is one that touches the pad while another one writes.
    const isDot =
      !live && !touch.hasRested && !!point && [...touches.values()].every(({ press }) => press.timeStamp <= touch.press.timeStamp)
    if (isDot || hasWritten(touch, true, touch.hasRested)) finish(touch, point)
  }

  function press(event: PointerEvent) {
    const isFinger = event.pointerType === 'touch'
    if (event.button !== 0 || !(event.isPrimary || isFinger)) return
    // A hand that rests beside a pen does not disturb it.
    if (isFinger && live && live.press.pointerType !== 'touch') return
    const place = placeOf(element)
    const points = pointsOf(place, event)
    if (!isFinger || live?.hasRested) {
      if (live) live.isHand = true
      giveWay()
    }
    const touch: Touch = { press: event, place, points, length: 0, last: points[0]!, since: live?.length ?? 0 }
    if (!isFinger) for (const other of touches.values()) other.isHand = true
    touches.set(event.pointerId, touch)
    if (!isFinger) show(touch)
  }

  element.addEventListener('pointerdown', press, { signal })
  addEventListener('pointermove', move, { signal })
  for (const type of ['pointerup', 'pointercancel'] as const) addEventListener(type, release, { signal })
  takeGestures(element, signal)
  signal.addEventListener('abort', () => live && finish(live))
}
