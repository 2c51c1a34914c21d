import type { Notes } from '../core/leftWork'
import type { Box } from '../kit/box'
import type { Mark } from './paintMarks'
import type { Painting } from './Painting'
import type { Size } from './pictures'
import type { StrokeGroup } from './strokes'

/** Paints a mark on a picture, in its pixels and inside the areas. */
type Paint = (mark: Mark, ...areas: Box[]) => Promise<void>

/**
 * Draws on a picture. Each mark that it paints is a step of undo, which can't go back behind what was painted `forGood`. Returns
 * false when nothing has changed.
 */
export type Draw = (picture: Painting, paint: Paint, forGood: Paint) => unknown

/** One step of undo, and the picture that it keeps in memory. */
export interface Step {
  undo(): unknown
  picture?: Pick<Painting, 'countBytes'>
}

/**
 * The steps of all rasters share one budget. The one in hand can take back at least `minSteps`, and all together more while
 * they take no more than `spareBytes`. Only steps that each change most of a photograph can reach `maxBytes`. Then there are
 * fewer, or a classroom's computer would run out of memory.
 */
const minSteps = 10
const spareBytes = 64e6
const maxBytes = 300e6

/** The lists of steps, the one that changed last at the end. */
const histories = new Set<Step[]>()

/** Drops the oldest steps, first those of the rasters that were left the longest ago. */
function keepWithinBudget() {
  const counted = new Set()
  let bytes = 0
  for (const [place, steps] of [...histories].toReversed().entries()) {
    const tooOld = steps.findLastIndex(({ picture }, i) => {
      const age = steps.length - i
      const isInHand = place === 0
      bytes += picture?.countBytes(counted) ?? 0
      return bytes > (isInHand && age <= minSteps ? maxBytes : spareBytes) && !(isInHand && age === 1)
    })
    steps.splice(0, tooOld + 1)
    if (!steps.length) histories.delete(steps)
  }
}

/**
 * The pixels under a drawing surface, and the steps that led to them. Changes run one after another, and each gives a new
 * `Version`. A page keeps its versions as URLs (`Bitmap`); the whiteboard keeps them decoded.
 */
export abstract class Raster<Version = unknown> {
  /** for the `key` of its surface */
  readonly key = Symbol('raster')
  /** What was cut out of a page and never pasted stays on it. A photo is saved without what was cut out of it. */
  readonly takesBackCuts: boolean = true
  /** Keeps each stroke until a copy of the picture holds it. */
  notes?: Notes
  /** Strokes that could not be merged before their surface went away. The next surface shows them again. */
  unmerged: StrokeGroup[] = []
  /**
   * The pads whose strokes are on their way into the picture, each with its last merge, for a surface that is opened meanwhile.
   * Their marks paint on a surface of the width 1.
   */
  readonly merging = new Map<Mark, Promise<unknown>>()
  private queue: Promise<unknown> = Promise.resolve()
  /** the number of changes that are under way */
  private changes = 0
  private readonly steps: Step[] = []

  /** The current version. Reading it is reactive. */
  abstract get version(): Version
  abstract set version(version: Version)
  /** Returns the picture, or undefined when there is none. Rejects when it cannot be loaded. */
  abstract picture(): Promise<Painting | undefined>
  /** Returns the picture after the changes asked for so far, or a transparent one of the size `blank`. */
  abstract read(blank: Size): Promise<Painting>
  /** Draws into the picture. A picture that cannot be loaded rejects and stays. */
  abstract change(draw: Draw, blank: Size): Promise<void>
  /** Returns the size in which a picture is shown on a surface. It covers the surface. */
  sizeOn(surface: Size, _picture: Size): Size {
    return surface
  }
  /** Returns the version that clearing the picture gives. */
  abstract cleared(): Version

  /** Makes a picture the current version. */
  protected abstract show(picture: Painting): unknown
  /** Notes the version with its picture, and returns a function that, after a change, gives the step back to it. */
  protected abstract noteVersion(picture: Painting | undefined): () => Step

  /** Runs a task after the changes that were asked for before it, whether or not they succeeded. */
  enqueue<T>(task: () => T | Promise<T>): Promise<T> {
    const result = this.queue.then(task, task)
    this.queue = result.catch(() => undefined)
    return result
  }

  protected enqueueChange<T>(task: () => T | Promise<T>): Promise<T> {
    this.changes++
    return this.enqueue(task).finally(() => this.changes--)
  }

  /** There are changes on their way into the picture. Reading it, as for a copy, is none. */
  get isBusy() {
    return this.changes > 0
  }

  /** Returns the version once the changes asked for so far are done. */
  settled = () => this.enqueue(() => this.version)

  /** Runs a function that puts another version in the place of this one, as one step. */
  replace(put: () => void) {
    return this.enqueueChange(async () => {
      const before = this.version
      const stepBack = this.noteVersion(await this.picture().catch(() => undefined))
      put()
      if (this.version !== before) this.remember(stepBack())
    })
  }

  /** Takes back the last step. Returns false when there is none. */
  undo = () =>
    this.enqueueChange(async () => {
      const step = this.steps.pop()
      await step?.undo()
      return step !== undefined
    })

  /** Puts a version in the place of this one, and begins a new history with it. */
  restart(version: Version) {
    return this.enqueueChange(() => {
      this.version = version
      this.steps.length = 0
    })
  }

  private remember(...steps: Step[]) {
    this.steps.push(...steps)
    histories.delete(this.steps)
    histories.add(this.steps)
    keepWithinBudget()
  }

  /** Draws on `ground`, which is the picture, or a larger or denser one with it. */
  protected async paint(draw: Draw, ground: Painting, show = (picture: Painting) => this.show(picture)) {
    const stepBack = this.noteVersion(await this.picture())
    const steps: Step[] = []
    let picture = ground
    let isForGood = false
    const paint: Paint = async (mark, ...areas) => {
      const before = picture
      picture = await before.paint(mark, ...areas)
      steps.push({ undo: () => this.show(before), picture: before })
    }
    const forGood: Paint = async (mark, ...areas) => {
      isForGood = true
      picture = await picture.paint(mark, ...areas)
    }
    if ((await draw(ground, paint, forGood)) === false) return
    await show(picture)
    if (isForGood) {
      this.steps.length = 0
      return this.remember(...steps)
    }
    if (steps.length) return this.remember(stepBack(), ...steps.slice(1))
    // A change without a step, such as a larger sheet, is taken back together with the step before it.
    const [last, { undo }] = [this.steps.pop(), stepBack()]
    if (last) this.remember({ ...last, undo: async () => (await undo(), last.undo()) })
  }
}
