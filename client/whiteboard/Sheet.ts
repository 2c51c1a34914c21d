import { markRaw, ref, shallowRef } from 'vue'
import type { Rgba } from '../ink/floodFill'
import { createContext, type Drawable, loadPicture, type Size } from '../ink/pictures'
import { type Draw, Raster } from '../ink/Raster'
import { atOrigin, composition, covers, defaultSize, extentOf, sameSize } from './geometry'
import { copyOf, inWorker } from './inWorker'

/** A state of the picture: its pixels, unless it has none yet, and the size at which they are shown. */
export interface SheetVersion {
  load?: () => Promise<Drawable>
  size: Size
}

/** Returns a loader that loads a picture once, and again after a failure. `onLoad` gets the picture before any caller. */
export function loaderOf(url: string, onLoad?: (picture: Drawable) => void) {
  let loading: Promise<Drawable> | undefined
  return () =>
    (loading ??= loadPicture(url).then(
      (picture) => (onLoad?.(picture), picture),
      (error: unknown) => {
        loading = undefined
        throw error
      },
    ))
}

export const versionOf = (picture: Drawable, size: Size): SheetVersion => ({ load: async () => picture, size })

/**
 * What the whiteboard works on: a picture, and over it the board, the rectangle that takes the pen. Lengths are pixels on
 * screen at zoom 1. Its versions stay decoded, since encoding a photograph after each change would take seconds.
 */
export class Sheet extends Raster<SheetVersion> {
  readonly board = ref(atOrigin(defaultSize))
  readonly scale = ref(1)
  private current = shallowRef<SheetVersion>({ size: defaultSize })
  private stored: SheetVersion['load']

  /** `onLoadFailure` is called when a change finds the picture unreadable. `density` is the least number of pixels for each pixel on screen. */
  constructor(
    private onLoadFailure: () => void,
    private density = 1,
  ) {
    super()
    markRaw(this)
  }

  get version() {
    return this.current.value
  }
  set version(version) {
    this.current.value = version
  }

  get size() {
    return this.version.size
  }
  set size(size) {
    this.version = { ...this.version, size }
  }

  get extent() {
    return extentOf(this.size, this.board.value)
  }

  /** Gives picture and board one size. */
  resize(size: Size) {
    this.size = size
    this.board.value = atOrigin(size)
  }

  /** Shows another picture. A board that covered the old one covers the new one, or saving would pad the picture. */
  show(version: SheetVersion) {
    if (covers(this.board.value, this.size)) this.board.value = atOrigin(version.size)
    this.version = version
  }

  picture = async () => this.version.load?.()

  /** Notes which picture the server or the lesson file has. */
  setStored({ load } = this.version) {
    this.stored = load
  }

  get isStored() {
    return this.version.load === this.stored
  }

  /** Returns the picture on a canvas that reaches as far as the board. */
  private async compose(scale: number) {
    let picture = await this.picture()
    const pixels = composition(picture, this.size, this.extent, Math.max(this.density, scale))
    if (picture && !sameSize(picture, pixels.picture)) {
      const { width, height } = pixels.picture
      picture = await inWorker('transform', copyOf(picture), pixels.picture, [
        width / picture.width,
        0,
        0,
        height / picture.height,
        0,
        0,
      ])
    }
    const context = createContext(pixels.canvas)
    if (picture) context.drawImage(picture, 0, 0)
    return context
  }

  read() {
    return this.enqueue(() => this.compose(this.scale.value))
  }

  change(draw: Draw) {
    const scale = this.scale.value
    return this.enqueue(async () => {
      await this.picture().catch((error: unknown) => {
        this.onLoadFailure()
        throw error
      })
      const [before, extent] = [this.version, this.extent]
      const context = await this.compose(scale)
      if ((await draw(context)) === false) return before
      // A size that was chosen meanwhile stays.
      this.version = versionOf(context.canvas.transferToImageBitmap(), this.size === before.size ? extent : this.size)
      return before
    })
  }

  /** Pads the picture with transparent pixels as far as the board reaches. */
  async extend() {
    await this.settled()
    if (!sameSize(this.size, this.extent)) await this.change(() => true)
  }

  /** A cleared picture keeps its pixels, so that it is saved at the same density. */
  cleared(): SheetVersion {
    const { load, size } = this.version
    if (!load) return this.version
    const blank = load().then(
      (picture) => createContext(picture).canvas,
      () => createContext(size).canvas,
    )
    return { load: () => blank, size }
  }

  override fill(x: number, y: number, colour: Rgba, tolerance: number): Draw {
    return async (context) => {
      const filled = await inWorker('fill', context.canvas, x, y, colour, tolerance)
      return filled ? context.drawImage(filled, 0, 0) : false
    }
  }
}
