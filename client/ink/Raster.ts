import { inTimeSlices, nextTask } from '../core/timeSlices'
import type { Box } from '../kit/box'
import { bandsOf, copyPicture, within } from './bands'
import { floodFill, type Rgba } from './floodFill'
import type { Drawable, Size } from './pictures'
import type { StrokeGroup } from './strokes'

type Context = OffscreenCanvasRenderingContext2D

/**
 * Paints on a bitmap, in its own pixels. Before each step it awaits `keep` with the areas that the step will paint, so that
 * undo can put it back. It returns false when it has changed nothing.
 */
export type Draw = (context: Context, keep: (...areas: Box[]) => Promise<void>) => unknown

/** The part of a bitmap that a flood fill has changed. */
export interface Filled {
  area: Box
  picture: ImageBitmap
}

/** One step of undo, and the memory that it holds. */
export interface Step {
  undo(): unknown
  bytes: number
}

/**
 * Undo reaches back at least `minSteps`, and further while they take no more than `spareBytes`. Only steps that each change most
 * of a photograph can reach `maxBytes`. Then there are fewer, or a classroom's computer would run out of memory.
 */
const minSteps = 10
const spareBytes = 64e6
const maxBytes = 300e6

/**
 * The pixels under a drawing surface, and the steps that led to them. Changes run one after another, and each gives a new
 * `Version`. A page keeps its versions as URLs (`Bitmap`); the whiteboard keeps them decoded.
 */
export abstract class Raster<Version = unknown> {
  /** for the `key` of its surface */
  readonly key = Symbol('raster')
  /** Strokes that could not be merged before their surface went away. The next surface shows them again. */
  unmerged: StrokeGroup[] = []
  /** Whether a version outlasts the changes after it, so that undo can put it back. */
  protected readonly hasLastingVersions: boolean = false
  private queue: Promise<unknown> = Promise.resolve()
  private steps: Step[] = []

  /** The current version. Reading it is reactive. */
  abstract get version(): Version
  abstract set version(version: Version)
  /** Returns the decoded picture, or undefined when there is none. Rejects when it cannot be loaded. */
  abstract picture(): Promise<Drawable | undefined>
  /** Returns the picture, or a transparent one of the size `blank`. It is only for reading, and until the next change. */
  abstract read(blank: Size): Promise<Drawable>
  /** Draws into the picture. A picture that cannot be loaded rejects and stays. */
  abstract change(draw: Draw, blank: Size): Promise<void>
  /** Returns the version that clearing the picture gives. */
  abstract cleared(): Version

  /** Makes a painted canvas the picture. */
  protected abstract show(canvas: OffscreenCanvas): unknown
  /** Notes the version, and returns a function that, after a change, gives the step back to it. */
  protected abstract noteVersion(picture: Drawable | undefined): () => Step

  /** Runs a task after the changes that were asked for before it, whether or not they succeeded. */
  enqueue<T>(task: () => T | Promise<T>): Promise<T> {
    const result = this.queue.then(task, task)
    this.queue = result
    return result
  }

  /** Returns the version once the changes asked for so far are done. */
  settled = () => this.enqueue(() => this.version)

  /** Returns the version for somebody who may put it back much later. */
  keep = () => this.settled()

  /** Runs a function that puts another version in the place of this one, as one step. */
  replace(put: () => void) {
    return this.enqueue(async () => {
      const before = this.version
      const stepBack = this.noteVersion(await this.picture().catch(() => undefined))
      put()
      if (this.version !== before) this.remember(stepBack())
    })
  }

  /** Takes back the last step. Returns false when there is none. */
  undo = () =>
    this.enqueue(async () => {
      const step = this.steps.pop()
      await step?.undo()
      return step !== undefined
    })

  /** Puts a version in the place of this one, and begins a new history with it. */
  restart(version: Version) {
    return this.enqueue(() => {
      this.version = version
      this.steps = []
    })
  }

  private remember(...steps: Step[]) {
    this.steps.push(...steps)
    let bytes = 0
    const tooOld = this.steps.findLastIndex((step, i) => {
      const age = this.steps.length - i
      return (bytes += step.bytes) > (age > minSteps ? spareBytes : maxBytes) && age > 1
    })
    this.steps.splice(0, tooOld + 1)
  }

  /**
   * Draws on `ground`: on the picture itself, which touches only the pixels that are painted, or on a copy of it. Undo puts
   * back the version before, or where that is painted over, its pixels.
   */
  protected async paint(draw: Draw, ground: Drawable, show = (canvas: OffscreenCanvas) => this.show(canvas)) {
    const before = await this.picture()
    const stepBack = this.noteVersion(before)
    // The memory of a new canvas is slow to touch, so the page reacts to the command first.
    await nextTask()
    const context = ground instanceof OffscreenCanvas ? (ground.getContext('2d') as Context) : await copyPicture(ground)
    const outlasts = this.hasLastingVersions || context.canvas !== before
    const steps: Step[] = []
    let count = 0
    context.save()
    const result = await draw(context, async (...areas) => {
      if (count++ || !outlasts) steps.push(await this.keepPixels(context, areas))
    })
    context.restore()
    if (result === false) return
    await show(context.canvas)
    if (!outlasts) return this.remember(...steps)
    if (count) return this.remember(stepBack(), ...steps)
    // A change without a step, such as a larger sheet, is taken back together with the step before it.
    const [last, { undo }] = [this.steps.pop(), stepBack()]
    if (last) this.remember({ ...last, undo: async () => (await undo(), last.undo()) })
  }

  private async keepPixels(context: Context, areas: Box[]): Promise<Step> {
    const parts: { pixels: ImageData; left: number; top: number }[] = []
    const bands = areas.flatMap((area) => bandsOf(within(area, context.canvas)))
    for await (const { left, top, width, height } of bands.length > 1 ? inTimeSlices(bands) : bands)
      parts.push({ pixels: context.getImageData(left, top, width, height), left, top })
    const undo = async () => {
      const picture = (await this.picture())!
      const { canvas } = picture instanceof OffscreenCanvas ? { canvas: picture } : await copyPicture(picture)
      const target = canvas.getContext('2d') as Context
      for (const { pixels, left, top } of parts) target.putImageData(pixels, left, top)
      await this.show(canvas)
    }
    return { undo, bytes: parts.reduce((sum, { pixels }) => sum + pixels.data.byteLength, 0) }
  }

  /** Returns what the flood fill from a pixel changes, or undefined when that is nothing. */
  async fill(ground: OffscreenCanvas, x: number, y: number, colour: Rgba, tolerance: number): Promise<Filled | undefined> {
    const image = (ground.getContext('2d') as Context).getImageData(0, 0, ground.width, ground.height)
    const area = floodFill(image, x, y, colour, tolerance)
    return area && { area, picture: await createImageBitmap(image, area.left, area.top, area.width, area.height) }
  }
}
