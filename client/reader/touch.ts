/** Pixels that a finger travels to turn a page; nearer to the upper edge than `edge` it means something else. */
const [swipe, edge] = [150, 50]

interface Point {
  clientX: number
  clientY: number
}

/** What a finger's way across a page means. */
export function turnBy(from: Point, to: Point): 'next' | 'previous' | undefined {
  const [dx, dy] = [to.clientX - from.clientX, to.clientY - from.clientY]
  if (from.clientY < edge || to.clientY < edge || Math.abs(dx) <= swipe || Math.abs(dx) <= Math.abs(dy)) return undefined
  return dx > 0 ? 'previous' : 'next'
}

const distance = (a: Point, b: Point) => Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY)
export const near = (a: Point, b: Point, pixels: number) => distance(a, b) < pixels

/** What two fingers mean that move apart, together, or not at all. */
export function fullscreenBy([a, b]: Point[], [a1, b1]: Point[]): 'enter' | 'leave' | 'toggle' | undefined {
  if (near(a!, a1!, 10) && near(b!, b1!, 10)) return 'toggle'
  const ratio = distance(a1!, b1!) / distance(a!, b!)
  return ratio > 1.5 ? 'enter' : ratio < 0.5 ? 'leave' : undefined
}
