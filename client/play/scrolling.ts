/**
 * Returns the scroll position that brings a box into view, in pixels. A box higher than half the pane is centred, and one
 * higher than the pane is shown from its top; any other causes no scrolling while its top is in view and its bottom lies between 15%
 * and 85% of the pane's height.
 */
export function scrollTopFor(from: number, paneHeight: number, top: number, height: number): number {
  if (height >= paneHeight / 2) return Math.max(0, top - Math.max(0, paneHeight - height) / 2)
  const end = top + height - from
  const inView = top >= from && end >= 0.15 * paneHeight && end <= 0.85 * paneHeight
  return inView ? from : Math.max(0, top - 0.15 * paneHeight)
}
