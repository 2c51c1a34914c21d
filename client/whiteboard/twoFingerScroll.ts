/** Returns the listeners by which two fingers scroll an element, for `v-on`. One finger is left to what lies under it. */
export function twoFingerScroll() {
  let start: { left: number; top: number; touches: Map<number, { x: number; y: number }> } | undefined

  function touchstart(event: TouchEvent) {
    if (event.touches.length < 2) return
    event.preventDefault()
    const { scrollLeft: left, scrollTop: top } = event.currentTarget as Element
    start ??= {
      left,
      top,
      touches: new Map([...event.touches].map(({ identifier, clientX: x, clientY: y }) => [identifier, { x, y }])),
    }
  }

  function touchmove(event: TouchEvent) {
    const from = start
    const moves = [...event.touches].flatMap(({ identifier, clientX, clientY }) => {
      const first = from?.touches.get(identifier)
      return first ? [{ x: first.x - clientX, y: first.y - clientY }] : []
    })
    if (!from || moves.length < 2) return
    if (event.cancelable) event.preventDefault()
    const mean = (axis: 'x' | 'y') => moves.reduce((sum, move) => sum + move[axis], 0) / moves.length
    ;(event.currentTarget as Element).scrollTo(from.left + mean('x'), from.top + mean('y'))
  }

  const touchend = () => (start = undefined)
  return { touchstart, touchmove, touchend, touchcancel: touchend }
}
