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

const distance = ([a, b]: Point[]) => Math.hypot(a!.clientX - b!.clientX, a!.clientY - b!.clientY)

/** What two fingers mean that move apart, together, or not at all. */
export function fullscreenBy(from: Point[], to: Point[]): 'enter' | 'leave' | 'toggle' | undefined {
  const ratio = distance(to) / distance(from)
  if (from.every((point, i) => Math.hypot(point.clientX - to[i]!.clientX, point.clientY - to[i]!.clientY) < 10)) return 'toggle'
  return ratio > 1.5 ? 'enter' : ratio < 0.5 ? 'leave' : undefined
}
