import { markRaw, ref, shallowRef } from 'vue'
import { copyPicture } from '../ink/bands'
import { createContext, type Drawable, loadPicture, type Size } from '../ink/pictures'
import { type Draw, type Filled, Raster } from '../ink/Raster'
import { atOrigin, composition, covers, defaultSize, extentOf, sameSize } from './geometry'
import { inWorker } from './inWorker'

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

  /** Puts another picture on the sheet. A board that covered the old one covers the new one, or saving would pad the picture. */
  setPicture(version: SheetVersion) {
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

  /** Returns the picture, or if it doesn't reach as far as the board or has too few pixels, a canvas with it that does. */
  private async compose(scale: number): Promise<Drawable> {
    let picture = await this.picture()
    const pixels = composition(picture, this.size, this.extent, Math.max(this.density, scale))
    if (!picture) return createContext(pixels.canvas).canvas
    if (!sameSize(picture, pixels.picture)) {
      const { width, height } = pixels.picture
      picture = await inWorker('transform', picture, pixels.picture, [width / picture.width, 0, 0, height / picture.height, 0, 0])
    }
    return sameSize(picture, pixels.canvas) ? picture : (await copyPicture(picture, pixels.canvas)).canvas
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
      const [before, extent] = [this.size, this.extent]
      // A size that was chosen meanwhile stays.
      const show = (canvas: OffscreenCanvas) => this.show(canvas, this.size === before ? extent : this.size)
      await this.paint(draw, await this.compose(scale), show)
    })
  }

  protected show(canvas: OffscreenCanvas, size = this.size) {
    this.version = versionOf(canvas, size)
  }

  protected noteVersion(picture?: Drawable) {
    const [{ load, size }, board] = [this.version, { ...this.board.value }]
    return () => {
      const resizes = !sameSize(size, this.size)
      return {
        // A size that the user has chosen since then stays.
        undo: () => {
          this.version = { load, size: resizes ? size : this.size }
          if (resizes) this.board.value = { ...board }
        },
        bytes: picture ? 4 * picture.width * picture.height : 0,
      }
    }
  }

  /** Changes paint on the picture, so what is kept becomes one that they copy. */
  override keep = () =>
    this.enqueue(async () => {
      const [picture, { isStored }] = [await this.picture(), this]
      if (picture instanceof OffscreenCanvas) this.version = versionOf(await createImageBitmap(picture), this.size)
      if (isStored) this.setStored()
      return this.version
    })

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

  override fill(...[ground, ...place]: Parameters<Raster['fill']>): Promise<Filled | undefined> {
    return inWorker('fill', ground, ...place)
  }
}
