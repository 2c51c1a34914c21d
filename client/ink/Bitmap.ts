import { markRaw } from 'vue'
import { runWorker } from '../core/files/worker'
// The worker is inlined, so that ink is merged also while the line is cut.
// oxlint-disable-next-line import/default -- Vite makes this export
import EncodeWorker from './encodeWorker?worker&inline'
import { createContext, type Drawable, loadPicture, type Size } from './pictures'
import { type Draw, Raster } from './Raster'

/** A decoded A4 page takes 20 MB, so only the pictures used last stay decoded: one for each pane, and one to come. */
const maxDecoded = 4
const decoded = new Map<Bitmap, { url: string; picture: Promise<Drawable> }>()

function remember(bitmap: Bitmap, url: string, picture: Promise<Drawable>) {
  decoded.delete(bitmap)
  decoded.set(bitmap, { url, picture })
  if (decoded.size > maxDecoded) decoded.delete(decoded.keys().next().value!)
  picture.catch(() => decoded.get(bitmap)?.picture === picture && decoded.delete(bitmap))
  return picture
}

/**
 * The drawing of a page. Its URL, empty while nothing is drawn, is kept in a reactive place of the host:
 * `new Bitmap(toRef(reading.handpic, pageId))`.
 */
export class Bitmap extends Raster<string> {
  protected override readonly hasLastingVersions = true

  constructor(private place: { value: string | null | undefined }) {
    super()
    markRaw(this)
  }

  get version() {
    return this.place.value ?? ''
  }
  set version(url) {
    this.place.value = url
  }

  async picture(): Promise<Drawable | undefined> {
    const url = this.version
    const known = decoded.get(this)
    return url ? remember(this, url, known?.url === url ? known.picture : loadPicture(url)) : undefined
  }

  private ground = async (blank: Size) => (await this.picture()) ?? createContext(blank).canvas

  read = (blank: Size) => this.enqueue(() => this.ground(blank))

  change = (draw: Draw, blank: Size) => this.enqueue(async () => this.paint(draw, await this.ground(blank)))

  cleared = () => ''

  protected async show(canvas: OffscreenCanvas) {
    // If it can't be encoded, the picture is loaded again from its URL, without what was painted.
    decoded.delete(this)
    const picture = await createImageBitmap(canvas)
    const url = await runWorker<string>(new EncodeWorker(), picture, [picture])
    void remember(this, url, Promise.resolve(canvas))
    this.version = url
  }

  protected noteVersion() {
    const url = this.version
    return () => ({ undo: () => void (this.version = url), bytes: url.length })
  }
}
