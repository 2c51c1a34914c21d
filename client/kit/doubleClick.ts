/** How long, in milliseconds, the second half of a double click may take to arrive. */
const doubleClickTime = 450
/** A slow device handles the second click this much later than the first, in milliseconds. One that comes later is meant. */
const latestSecondClick = 2000
/** How far, in pixels, a finger may stray between two taps. */
const radius = 24

let lastClick: MouseEvent | undefined
globalThis.addEventListener?.('click', (event) => (lastClick = event.detail ? event : undefined), true)

/**
 * Covers the place of the last click for a moment, so that the second half of a double click can't answer a question that
 * has just appeared there, nor reach what lay behind one that has just closed. The rest of the window takes clicks at once.
 */
export function absorbDoubleClick() {
  if (!lastClick || performance.now() - lastClick.timeStamp > latestSecondClick) return
  const cover = document.body.appendChild(document.createElement('div'))
  cover.style.cssText = `position: fixed; z-index: 99999; padding: ${radius}px;
    left: ${lastClick.clientX - radius}px; top: ${lastClick.clientY - radius}px`
  // The focus stays in the question.
  cover.addEventListener('mousedown', (event) => event.preventDefault())
  cover.animate(null, doubleClickTime).addEventListener('finish', () => cover.remove())
}

/**
 * Ignores an Enter key that is held down, or pressed again in the first moment, so that it can't answer a question that the
 * user has not seen. It does so until `signal` is aborted.
 */
export function absorbRepeatedEnter(signal: AbortSignal) {
  const firstMoment = document.body.animate(null, doubleClickTime)
  const absorb = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.repeat || firstMoment.playState === 'running')) return
    event.preventDefault()
    event.stopPropagation()
  }
  addEventListener('keydown', absorb, { capture: true, signal })
}
