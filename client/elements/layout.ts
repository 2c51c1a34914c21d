/** An edge of a box and how far the box reaches from there, in percent of the page's width. */
export interface Span {
  at: number
  size: number
}

/** Sums of decimals, without their noise. */
const clean = (x: number) => Math.round(x * 1e4) / 1e4

/** Where the boxes begin so that all end where the first does. */
export const alignEnds = (spans: readonly Span[]) => spans.map(({ size }) => clean(spans[0]!.at + spans[0]!.size - size))

/** Where they begin so that each is one step further than the one before. */
export const inSteps = (spans: readonly Span[], step: number) => spans.map((_, i) => clean(spans[0]!.at + i * step))

export const nudge = (spans: readonly Span[], by: number) => spans.map(({ at }) => clean(at + by))

/** The nearest multiple; a half goes up. */
export const toMultiple = (value: number, unit: number) => Math.floor(value / unit + 0.5) * unit
