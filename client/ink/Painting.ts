import type { Box } from '../kit/box'
import type { Mark } from './paintMarks'
import { besidePen } from './penRest'
import { createContext, type Drawable, photoBytesOf, type Size } from './pictures'
import { transformBox } from './strokes'

/** The six numbers of a canvas transform. */
export type Matrix = [number, number, number, number, number, number]

export const toMatrix = ({ a, b, c, d, e, f }: DOMMatrix): Matrix => [a, b, c, d, e, f]

/** What a worker needs to put a picture together. */
export interface Shared extends Size {
  turn: Matrix
  layers: { left: number; top: number; picture: ImageBitmap }[]
}

/** The first touch of new memory is slow: a tile takes a millisecond, and a photograph at once would freeze the page. */
const tileSize = 128
/** A tile also holds the edges of its neighbours. On screen, tiles meet on whole pixels, which may lie beyond its own. */
const tileMargin = 8
const canvasSize = tileSize + 2 * tileMargin

interface Tile {
  left: number
  top: number
  canvas: OffscreenCanvas
}

/**
 * A picture that never changes: what paints on it or turns it gives another one. Both share the pixels that were not painted,
 * so that undo can keep many pictures, and a stroke on a photograph copies only the tiles beneath it.
 */
export class Painting implements Size {
  readonly width: number
  readonly height: number

  /** `base` lies in the upper left corner. Where it can be loaded again, it is given as a function. */
  constructor(
    { width, height }: Size,
    private base?: Drawable | (() => Promise<Drawable>),
    /** They replace the pixels of the base, also by transparent ones. */
    private tiles: ReadonlyMap<string, Tile> = new Map(),
    /** The way from the pixels of base and tiles to those of the picture, by quarter turns and mirroring. */
    private turn = new DOMMatrix(),
  ) {
    // A page on screen may end within a pixel.
    this.width = Math.max(1, Math.round(width))
    this.height = Math.max(1, Math.round(height))
  }

  get photoBytes() {
    return typeof this.base === 'object' ? photoBytesOf(this.base) : undefined
  }

  private loadBase = async () => (typeof this.base === 'function' ? this.base() : this.base)

  private *tilesAt(areas: Box[]) {
    const found = new Set<string>()
    for (const area of areas) {
      const [right, bottom] = [Math.min(area.left + area.width, this.width), Math.min(area.top + area.height, this.height)]
      const [left, top] = [Math.max(area.left, 0), Math.max(area.top, 0)]
      if (left >= right || top >= bottom) continue
      const stored = transformBox({ left, top, width: right - left, height: bottom - top }, this.turn.inverse())
      const first = (start: number) => Math.floor((start - tileMargin) / tileSize) * tileSize
      for (let y = first(stored.top); y < stored.top + stored.height + tileMargin; y += tileSize)
        for (let x = first(stored.left); x < stored.left + stored.width + tileMargin; x += tileSize) {
          const key = `${x},${y}`
          if (!found.has(key)) yield { key, left: x - tileMargin, top: y - tileMargin }
          found.add(key)
        }
    }
  }

  /** Returns the picture with a mark, which paints in its pixels and lies inside the areas. */
  async paint(mark: Mark, ...areas: Box[]): Promise<Painting> {
    const base = await this.loadBase()
    const tiles = new Map(this.tiles)
    for await (const { key, left, top } of besidePen(this.tilesAt(areas))) {
      const context = createContext({ width: canvasSize, height: canvasSize })
      const before = tiles.get(key)
      // It spares the canvas clearing its memory first.
      context.globalCompositeOperation = 'copy'
      if (before) context.drawImage(before.canvas, 0, 0)
      else if (base) context.drawImage(base, -left, -top, base.width, base.height)
      context.setTransform(new DOMMatrix([1, 0, 0, 1, -left, -top]).multiply(this.turn.inverse()))
      context.rect(0, 0, this.width, this.height)
      context.clip()
      context.globalCompositeOperation = 'source-over'
      mark(context)
      // A canvas defers its painting until it is read, and would then do it all in one long task.
      context.getImageData(0, 0, 1, 1)
      tiles.set(key, { left, top, canvas: context.canvas })
    }
    return new Painting(this, this.base, tiles, this.turn)
  }

  /** Returns the picture with transparent pixels added at the right and below. */
  extend = (size: Size) => new Painting(size, this.base, this.tiles, this.turn)

  /** Returns the picture after a transform by quarter turns and mirroring, which copies no pixels. */
  transform = (size: Size, matrix: Matrix) => new Painting(size, this.base, this.tiles, new DOMMatrix(matrix).multiply(this.turn))

  /** Returns a function that draws the picture in the upper left corner of an empty canvas. */
  async painter() {
    const base = await this.loadBase()
    return (context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D, { width, height }: Size) => {
      context.save()
      context.scale(width / this.width, height / this.height)
      context.transform(...toMatrix(this.turn))
      if (base) context.drawImage(base, 0, 0, base.width, base.height)
      const toCanvas = context.getTransform()
      const fromCanvas = toCanvas.inverse()
      for (const { left, top, canvas } of this.tiles.values()) {
        // Tiles meet on whole pixels, or their seams would show.
        const [start, end] = [tileMargin, tileMargin + tileSize].map((offset) => {
          const { x, y } = toCanvas.transformPoint({ x: left + offset, y: top + offset })
          return fromCanvas.transformPoint({ x: Math.round(x), y: Math.round(y) })
        }) as [DOMPoint, DOMPoint]
        const place = [start.x, start.y, end.x - start.x, end.y - start.y] as const
        context.clearRect(...place)
        context.drawImage(canvas, start.x - left, start.y - top, place[2], place[3], ...place)
      }
      context.restore()
    }
  }

  /** Returns the picture in parts that can be transferred to a worker. */
  async share(): Promise<Shared> {
    const base = await this.loadBase()
    const layers: Shared['layers'] = []
    const rows = Array.from({ length: base ? Math.ceil(base.height / tileSize) : 0 }, (_, i) => i * tileSize)
    for await (const top of besidePen(rows)) {
      const context = createContext({ width: base!.width, height: Math.min(tileSize, base!.height - top) })
      context.drawImage(base!, 0, -top, base!.width, base!.height)
      layers.push({ left: 0, top, picture: context.canvas.transferToImageBitmap() })
    }
    for await (const { left, top, canvas } of besidePen(this.tiles.values()))
      layers.push({ left, top, picture: await createImageBitmap(canvas) })
    return { width: this.width, height: this.height, turn: toMatrix(this.turn), layers }
  }

  /** Returns the memory that the picture holds besides what is in `counted`, and adds that to it. */
  countBytes(counted: Set<unknown>) {
    const isNew = (pixels: unknown) => !counted.has(pixels) && !!counted.add(pixels)
    const base = this.base && typeof this.base !== 'function' && isNew(this.base) ? this.base.width * this.base.height : 0
    return 4 * (base + [...this.tiles.values()].filter(isNew).length * canvasSize ** 2)
  }
}
