import type { Size } from './pictures'
import { distance, type Point } from './strokes'

export const arrowKinds = ['arrow0', 'arrow1', 'arrow2', 'arrow3', 'arrow4'] as const
export const shapeKinds = ['rect', 'line', 'linec', ...arrowKinds, 'scrawl'] as const
export type ShapeKind = (typeof shapeKinds)[number]

/** The values of `linetype`. */
export const lineTypes = { solid: 0, dashed: 1, dotted: 2 }

/** A shape as SVG path data, which serves the preview, the bitmap and the button alike. */
export interface Figure {
  /** stroked in the chosen line type */
  line?: string
  /** stroked without dashes */
  solid?: string
  fill?: string
}

const round = (x: number) => Math.round(x * 100) / 100
export const polyline = (...points: Point[]) => `M${points.map(({ x, y }) => `${round(x)},${round(y)}`).join(' L')}`
const rectangle = (x: number, y: number, width: number, height: number) => `M${x},${y} h${width} v${height} h${-width} Z`

/** Returns an ellipse that begins at its leftmost point and runs clockwise. */
export const ellipse = ({ x, y }: Point, rx: number, ry = rx) =>
  `M${round(x - rx)},${round(y)} a${rx},${ry} 0 0 1 ${2 * rx},0 a${rx},${ry} 0 0 1 ${-2 * rx},0 Z`

/** Returns the shape for a dragged path. An erasing rectangle covers its whole area. */
export function shapeFigure(kind: ShapeKind, path: Point[], lineWidth: number, erases = false): Figure {
  if (kind === 'scrawl') return { fill: `${polyline(...path)} Z` }
  const [from, to] = [path[0]!, path.at(-1)!]
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const r = lineWidth / 2

  if (kind === 'rect') {
    const [x, y, width, height] = [Math.min(from.x, to.x), Math.min(from.y, to.y), Math.abs(dx), Math.abs(dy)]
    if (erases || lineWidth > Math.min(width, height)) return { fill: rectangle(x, y, width, height) }
    return { line: rectangle(x + r, y + r, width - lineWidth, height - lineWidth) }
  }

  if (kind === 'linec' || kind === 'arrow1') {
    const aside = (drift: number) => (kind === 'arrow1' ? 0 : drift < 0 ? -r : r)
    const [x, y] = [from.x + aside(dx), from.y + aside(dy)]
    if (Math.abs(dx) < Math.abs(dy)) return { line: polyline({ x, y: from.y }, { x, y: to.y }) }
    return { line: polyline({ x: Math.min(from.x, to.x), y }, { x: Math.max(from.x, to.x), y }) }
  }

  const length = distance(from, to)
  if (!length) return {}
  /** Returns the point that lies `along` the drag and to its `right`. */
  const at = (along: number, right = 0) => ({
    x: from.x + (along * dx - right * dy) / length,
    y: from.y + (along * dy + right * dx) / length,
  })
  // One edge of a line lies on the path, so that it can be drawn along the ruler.
  const side = dx * dy < 0 ? -r : r
  if (kind === 'line') return { line: polyline(at(0, side), at(length, side)) }

  const [hasStart, hasEnd] = [kind === 'arrow3' || kind === 'arrow4', kind === 'arrow2' || kind === 'arrow4']
  const heads = [...(hasStart ? [{ tip: r, back: 1 }] : []), ...(hasEnd ? [{ tip: length - r, back: -1 }] : [])]
  return {
    line: polyline(at(hasStart ? r : 0), at(hasEnd ? length - r : length)),
    solid: heads
      .flatMap(({ tip, back }) => [-2, 2].map((wing) => polyline(at(tip), at(tip + 5 * back * lineWidth, wing * lineWidth))))
      .join(' '),
    fill: heads.map(({ tip }) => ellipse(at(tip), r)).join(' '),
  }
}

/** Directions from the centre of a box, in halves of its width and height. */
type Direction = [x: number, y: number]

// prettier-ignore
const guideLines = {
  top1: [[0, -1], [-1, -1]], top2: [[0, -1], [1, -1]], bottom1: [[0, 1], [-1, 1]], bottom2: [[0, 1], [1, 1]],
  left1: [[-1, 0], [-1, -1]], left2: [[-1, 0], [-1, 1]], right1: [[1, 0], [1, -1]], right2: [[1, 0], [1, 1]],
  top: [[0, 0], [0, -1]], bottom: [[0, 0], [0, 1]], left: [[0, 0], [-1, 0]], right: [[0, 0], [1, 0]],
  topleft: [[0, 0], [-1, -1]], topright: [[0, 0], [1, -1]], bottomleft: [[0, 0], [-1, 1]], bottomright: [[0, 0], [1, 1]],
} satisfies Record<string, Direction[]>

/** Each arc runs on the inscribed circle, from an axis to the diagonal of a corner. */
// prettier-ignore
const guideArcs = {
  lefttoparc: [[-1, 0], [-1, -1]], leftbottomarc: [[-1, 0], [-1, 1]],
  righttoparc: [[1, 0], [1, -1]], rightbottomarc: [[1, 0], [1, 1]],
  topleftarc: [[0, -1], [-1, -1]], toprightarc: [[0, -1], [1, -1]],
  bottomleftarc: [[0, 1], [-1, 1]], bottomrightarc: [[0, 1], [1, 1]],
} satisfies Record<string, Direction[]>

export type GuideKind = keyof typeof guideLines | keyof typeof guideArcs | 'circle' | 'ellipse'

/** Returns the path of a guide of the ruler, about the centre of its box. */
export function guidePath(kind: GuideKind, { width, height }: Size): string {
  const radius = Math.min(width, height) / 2
  const centre = { x: 0, y: 0 }
  if (kind === 'circle') return ellipse(centre, radius)
  if (kind === 'ellipse') return ellipse(centre, width / 2, height / 2)
  const ends = { ...guideLines, ...guideArcs }[kind].map(([x, y]) => ({ x: (x * width) / 2, y: (y * height) / 2 }))
  if (kind in guideLines) return polyline(...ends)
  const [from, to] = ends.map((end) => {
    const factor = radius / distance(centre, end)
    return { x: round(end.x * factor), y: round(end.y * factor) }
  }) as [Point, Point]
  const isClockwise = from.x * to.y - from.y * to.x > 0
  return `M${from.x},${from.y} A${radius},${radius} 0 0 ${Number(isClockwise)} ${to.x},${to.y}`
}

/** Returns the dashes of a preview or a recoloured stamp, as SVG writes them. */
export const previewDashes = (linetype: number, width: number) =>
  linetype === lineTypes.dashed ? `${4 * width},${2 * width}` : linetype === lineTypes.dotted ? `${width},${width}` : ''
