/**
 * How far a page is scrolled to have something of it in view; pixels. What is higher than half the pane stands in its
 * middle; anything else stays where it is as long as its end lies between 15 and 85 hundredths of the pane's height.
 */
export function scrollTo(from: number, paneHeight: number, top: number, height: number): number {
  if (height >= paneHeight / 2) return Math.max(0, top + height / 2 - paneHeight / 2)
  const end = top + height - from
  const inView = end >= 0.15 * paneHeight && end <= 0.85 * paneHeight
  return inView ? from : Math.max(0, top - 0.15 * paneHeight)
}
