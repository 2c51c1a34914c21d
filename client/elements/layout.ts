/** The start and size of a box along one axis, in percent of the page's width. */
export interface Span {
  at: number
  size: number
}

/** Rounds away floating-point error. */
const round = (x: number) => Math.round(x * 1e4) / 1e4

/** Returns the starts at which all boxes end where the first does. */
export const alignEnds = (spans: readonly Span[]) => spans.map(({ size }) => round(spans[0]!.at + spans[0]!.size - size))

/** Returns starts that are `step` apart, beginning with the first box's. */
export const distribute = (spans: readonly Span[], step: number) => spans.map((_, i) => round(spans[0]!.at + i * step))

export const nudge = (spans: readonly Span[], by: number) => spans.map(({ at }) => round(at + by))

/** Returns the nearest multiple of `unit`; a half rounds up. */
export const toMultiple = (value: number, unit: number) => Math.floor(value / unit + 0.5) * unit
