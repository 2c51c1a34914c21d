/**
 * Follows mouse, pen or finger from where it goes down on a handle until it is lifted. `begin` measures where things
 * stand and answers what to do as the pointer moves; x and y are pixels from where it went down.
 */
export function followPointer(handle: HTMLElement, begin: () => (x: number, y: number) => void, signal: AbortSignal) {
  // Else a finger scrolls or selects in place of dragging.
  handle.style.touchAction = handle.style.userSelect = 'none'
  handle.addEventListener(
    'pointerdown',
    (down) => {
      if (down.button !== 0 || !down.isPrimary || (down.target as Element).closest('button, a, input')) return
      const move = begin()
      const moved = ({ clientX, clientY }: PointerEvent) => move(clientX - down.clientX, clientY - down.clientY)
      // Also over frames and outside the window. The focus goes where a click would take it.
      handle.setPointerCapture(down.pointerId)
      handle.addEventListener('pointermove', moved)
      handle.addEventListener('lostpointercapture', () => handle.removeEventListener('pointermove', moved), { once: true })
    },
    { signal },
  )
}
