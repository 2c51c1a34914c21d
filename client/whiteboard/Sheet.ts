import { markRaw, ref, shallowRef } from 'vue'
import { stretch } from '../ink/inWorker'
import { Painting } from '../ink/Painting'
import { loadPicture, type Size } from '../ink/pictures'
import { type Draw, Raster } from '../ink/Raster'
import { atOrigin, composition, covers, defaultSize, extentOf, sameSize } from './geometry'

/** A state of the picture: its pixels, unless it has none yet, and the size at which they are shown. */
export interface SheetVersion {
  load?: () => Promise<Painting>
  size: Size
}

/** Returns a loader that loads a picture once, and again after a failure. `onLoad` gets the picture before any caller. */
export function loaderOf(url: string, onLoad?: (picture: Painting) => void) {
  let loading: Promise<Painting> | undefined
  return () =>
    (loading ??= loadPicture(url).then(
      (loaded) => {
        const picture = new Painting(loaded, loaded)
        onLoad?.(picture)
        return picture
      },
      (error: unknown) => {
        loading = undefined
        throw error
      },
    ))
}

export const versionOf = (picture: Painting, size: Size): SheetVersion => ({ load: async () => picture, size })

/**
 * What the whiteboard works on: a picture, and over it the board, the rectangle that takes the pen. Lengths are pixels on
 * screen at zoom 1. Its versions stay decoded, since encoding a photograph after each change would take seconds.
 */
export class Sheet extends Raster<SheetVersion> {
  readonly takesBackCuts = false
  readonly board = ref(atOrigin(defaultSize))
  readonly scale = ref(1)
  private current = shallowRef<SheetVersion>({ size: defaultSize })
  private stored: SheetVersion['load']
  private blank: SheetVersion['load']

  /** `onLoadFailure` is called when a change finds the picture unreadable. `density` is the least number of pixels for each pixel on screen. */
  constructor(
    private onLoadFailure: () => void,
    readonly density = 1,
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
    const { load } = this.version
    // Nothing is lost with a sheet that was empty at first and was cleared.
    return load === this.stored || (!this.stored && load === this.blank)
  }

  /** Returns the picture, or if it doesn't reach as far as the board or has too few pixels, one that does. */
  private async compose(scale: number): Promise<Painting> {
    let picture = await this.picture()
    const pixels = composition(picture, this.size, this.extent, Math.max(this.density, scale))
    if (!picture) return new Painting(pixels.canvas)
    if (!sameSize(picture, pixels.picture)) {
      const stretched = await stretch(picture, pixels.picture)
      picture = new Painting(stretched, stretched)
    }
    return sameSize(picture, pixels.canvas) ? picture : picture.extend(pixels.canvas)
  }

  read() {
    return this.enqueue(() => this.compose(this.scale.value))
  }

  /** Returns the picture after the changes asked for so far, and the version that it shows. */
  take = () => this.enqueue(async () => ({ picture: await this.compose(this.scale.value), version: this.version }))

  change(draw: Draw) {
    const scale = this.scale.value
    return this.enqueueChange(async () => {
      await this.picture().catch((error: unknown) => {
        this.onLoadFailure()
        throw error
      })
      const [before, extent] = [this.size, this.extent]
      // A size that was chosen meanwhile stays.
      const show = (picture: Painting) => this.show(picture, this.size === before ? extent : this.size)
      await this.paint(draw, await this.compose(scale), show)
    })
  }

  protected show(picture: Painting, size = this.size) {
    this.version = versionOf(picture, size)
  }

  protected noteVersion(picture?: Painting) {
    const [{ load, size }, board] = [this.version, { ...this.board.value }]
    return () => {
      const resizes = !sameSize(size, this.size)
      return {
        // A size that the user has chosen since then stays.
        undo: () => {
          this.version = { load, size: resizes ? size : this.size }
          if (resizes) this.board.value = { ...board }
        },
        picture,
      }
    }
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
      (picture) => new Painting(picture),
      () => new Painting(size),
    )
    this.blank = () => blank
    return { load: this.blank, size }
  }
}
