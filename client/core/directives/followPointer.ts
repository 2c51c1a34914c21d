/**
 * Tracks a drag by mouse, pen or finger on a handle. `begin` is called on the press and returns the move handler, whose x
 * and y are pixels from the press.
 */
export function followPointer(handle: HTMLElement, begin: () => (x: number, y: number) => void, signal: AbortSignal) {
  // Without this a finger scrolls or selects instead of dragging.
  handle.style.touchAction = handle.style.userSelect = 'none'
  handle.addEventListener(
    'pointerdown',
    (down) => {
      if (down.button !== 0 || !down.isPrimary || (down.target as Element).closest('button, a, input')) return
      const move = begin()
      const moved = ({ clientX, clientY }: PointerEvent) => move(clientX - down.clientX, clientY - down.clientY)
      // Pointer capture also delivers moves over frames and outside the window, and leaves the focus to the click.
      handle.setPointerCapture(down.pointerId)
      handle.addEventListener('pointermove', moved)
      handle.addEventListener('lostpointercapture', () => handle.removeEventListener('pointermove', moved), { once: true })
    },
    { signal },
  )
}
