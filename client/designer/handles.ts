import { type Box, handleReach, type Handles, rotate, type Stick, sticks, type TurnPlace } from '../kit/box'
import type { PageSize } from './positions'

/** A circle around a handle, in which a finger meets it. Its centre is relative to that of its box. */
type Circle = [x: number, y: number, radius: number]

/** Returns whether a circle, given in page pixels, meets a box. */
function meets([x, y, radius]: Circle, { left, top, width, height, angle = 0 }: Box) {
  const [dx, dy] = rotate(x - left - width / 2, y - top - height / 2, -angle)
  return Math.hypot(Math.max(Math.abs(dx) - width / 2, 0), Math.max(Math.abs(dy) - height / 2, 0)) < radius - 1
}

/** An edge shorter than this has no stick in its middle. */
const minEdge = 56
/** A box needs this width to have handles at both ends and be grabbed between them. */
const minWidthInside = 6 * handleReach

/**
 * Returns the handles of a box on its page that lie on none of the `others`. If no stick is left, one is inside the box, and
 * so is the rotate handle. `margin` is the room beside the page, and `turnSize` the rotate handle's diameter, in pixels.
 */
export function freeHandles(box: Box, others: readonly Box[], page: PageSize, margin: number, turnSize: number): Handles {
  const isFree = ([dx, dy, radius]: Circle) => {
    const [right, down] = rotate(dx, dy, box.angle ?? 0)
    const [x, y] = [box.left + box.width / 2 + right, box.top + box.height / 2 + down]
    const isInView = x >= -margin && x <= page.width + margin && y >= -margin
    return isInView && others.every((other) => !meets([x, y, radius], other))
  }
  const [halfWidth, halfHeight] = [box.width / 2, box.height / 2]
  const side = (letter: string) => (letter === 'm' ? 0 : letter === 't' || letter === 'l' ? -1 : 1)
  const free = sticks.filter((stick: Stick) => {
    const [y, x] = [side(stick[0]!), side(stick[1]!)]
    const isShortEdge = (!x && box.width < minEdge) || (!y && box.height < minEdge)
    return !isShortEdge && isFree([x * (halfWidth + handleReach), y * (halfHeight + handleReach), handleReach])
  })
  const radius = Math.max(turnSize / 2, handleReach)
  const distance = 2 * handleReach + turnSize / 2
  const places: [TurnPlace, number, number][] = [
    ['right', halfWidth + distance, 0],
    ['left', -halfWidth - distance, 0],
    ['bottom', 0, halfHeight + distance],
    ['top', 0, -halfHeight - distance],
  ]
  const hasRoomInside = box.width >= minWidthInside
  return {
    sticks: free.length || !hasRoomInside ? free : ['br'],
    inside: !free.length,
    turn: places.find(([, x, y]) => isFree([x, y, radius]))?.[0] ?? (hasRoomInside ? 'inside' : undefined),
  }
}
