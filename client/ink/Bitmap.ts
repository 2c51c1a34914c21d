import { markRaw } from 'vue'
import { runWorker } from '../core/files/worker'
// The worker is inlined, so that ink is merged also while the line is cut.
// oxlint-disable-next-line import/default -- Vite makes this export
import EncodeWorker from './encodeWorker?worker&inline'
import { createContext, type Drawable, loadPicture, type Size } from './pictures'
import { type Draw, Raster } from './Raster'

/** A decoded A4 page takes 20 MB, so only the pictures used last stay decoded: one for each pane, and one to come. */
const maxDecoded = 4
const decoded = new Map<string, Promise<Drawable>>()

function remember(url: string, picture: Promise<Drawable>) {
  decoded.delete(url)
  decoded.set(url, picture)
  if (decoded.size > maxDecoded) decoded.delete(decoded.keys().next().value!)
  picture.catch(() => decoded.delete(url))
  return picture
}

function encode(canvas: OffscreenCanvas) {
  const picture = canvas.transferToImageBitmap()
  return runWorker<{ picture: ImageBitmap; url: string }>(new EncodeWorker(), picture, [picture])
}

/**
 * The drawing of a page. Its URL, empty while nothing is drawn, is kept in a reactive place of the host:
 * `new Bitmap(toRef(reading.handpic, index))`. The old picture stays until the new one
 * is ready.
 */
export class Bitmap extends Raster<string> {
  constructor(private place: { value: string | null | undefined }) {
    super()
    markRaw(this)
  }

  get url() {
    return this.place.value ?? ''
  }

  get version() {
    return this.url
  }
  set version(url) {
    this.place.value = url
  }

  async picture(): Promise<Drawable | undefined> {
    const { url } = this
    return url ? remember(url, decoded.get(url) ?? loadPicture(url)) : undefined
  }

  private async copy(blank: Size) {
    const picture = await this.picture()
    const context = createContext(picture ?? blank)
    if (picture) context.drawImage(picture, 0, 0)
    return context
  }

  read = (blank: Size) => this.enqueue(() => this.copy(blank))

  change = (draw: Draw, blank: Size) =>
    this.enqueue(async () => {
      const before = this.url
      const context = await this.copy(blank)
      if ((await draw(context)) === false) return before
      const { picture, url } = await encode(context.canvas)
      decoded.delete(before)
      void remember(url, Promise.resolve(picture))
      this.place.value = url
      return before
    })

  cleared = () => ''
}
