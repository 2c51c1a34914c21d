const minSwipePixels = 150
/** A touch this close to the top of the window is no swipe. */
const topEdgePixels = 50

interface Point {
  clientX: number
  clientY: number
}

/** Returns which way a one-finger movement turns the page, if it is a swipe. */
export function swipeDirection(from: Point, to: Point): 'next' | 'previous' | undefined {
  const [dx, dy] = [to.clientX - from.clientX, to.clientY - from.clientY]
  if (
    from.clientY < topEdgePixels ||
    to.clientY < topEdgePixels ||
    Math.abs(dx) <= minSwipePixels ||
    Math.abs(dx) <= Math.abs(dy)
  )
    return undefined
  return dx > 0 ? 'previous' : 'next'
}

const distance = (a: Point, b: Point) => Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY)
export const isNear = (a: Point, b: Point, pixels: number) => distance(a, b) < pixels

/** Returns what two fingers do to full screen: spreading enters it, pinching leaves it, a tap toggles it. */
export function pinchAction([a, b]: Point[], [a1, b1]: Point[]): 'enter' | 'leave' | 'toggle' | undefined {
  if (isNear(a!, a1!, 10) && isNear(b!, b1!, 10)) return 'toggle'
  const ratio = distance(a1!, b1!) / distance(a!, b!)
  return ratio > 1.5 ? 'enter' : ratio < 0.5 ? 'leave' : undefined
}
