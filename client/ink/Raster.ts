import { floodFill, type Rgba } from './floodFill'
import type { Drawable, Size } from './pictures'
import type { StrokeGroup } from './strokes'

/** Paints on a copy of a bitmap, in its own pixels. It returns false when it has changed nothing. */
export type Draw = (context: OffscreenCanvasRenderingContext2D) => unknown

/**
 * The pixels under a drawing surface. Changes run one after another, and each gives a new `Version`, which undo can put
 * back. A page keeps its versions as URLs (`Bitmap`); the whiteboard keeps them decoded.
 */
export abstract class Raster<Version = unknown> {
  /** for the `key` of its surface */
  readonly key = Symbol('raster')
  /** Strokes that could not be merged before their surface went away. The next surface shows them again. */
  unmerged: StrokeGroup[] = []
  private queue: Promise<unknown> = Promise.resolve()

  /** The current version. Reading it is reactive. */
  abstract get version(): Version
  abstract set version(version: Version)
  /** Returns the decoded picture, or undefined when there is none. Rejects when it cannot be loaded. */
  abstract picture(): Promise<Drawable | undefined>
  /** Returns a canvas with a copy of the picture, or a transparent one of the size `blank`. */
  abstract read(blank: Size): Promise<OffscreenCanvasRenderingContext2D>
  /** Draws into the picture and returns the version from before. A picture that cannot be loaded rejects and stays. */
  abstract change(draw: Draw, blank: Size): Promise<Version>
  /** Returns the version that clearing the picture gives. */
  abstract cleared(): Version

  /** Runs a task after the changes that were asked for before it, whether or not they succeeded. */
  enqueue<T>(task: () => T | Promise<T>): Promise<T> {
    const result = this.queue.then(task, task)
    this.queue = result
    return result
  }

  /** Returns the version once the changes asked for so far are done. */
  settled = () => this.enqueue(() => this.version)

  /** Puts another version in its place and returns the one from before. */
  replace(version: Version) {
    return this.enqueue(() => {
      const before = this.version
      this.version = version
      return before
    })
  }

  /** Returns the flood fill from a pixel. */
  fill(x: number, y: number, colour: Rgba, tolerance: number): Draw {
    return (context) => {
      const image = context.getImageData(0, 0, context.canvas.width, context.canvas.height)
      return floodFill(image, x, y, colour, tolerance) && context.putImageData(image, 0, 0)
    }
  }
}
