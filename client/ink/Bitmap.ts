import { markRaw } from 'vue'
import { inWorker } from './inWorker'
import { Painting } from './Painting'
import { type Drawable, loadPicture, type Size } from './pictures'
import { type Draw, Raster } from './Raster'

/** A decoded A4 page takes 20 MB, so only the pictures used last stay decoded: one for each pane, and one to come. */
const maxDecoded = 4
const decoded = new Map<string, Promise<Drawable>>()

function decode(url: string, picture = decoded.get(url) ?? loadPicture(url)) {
  decoded.delete(url)
  decoded.set(url, picture)
  if (decoded.size > maxDecoded) decoded.delete(decoded.keys().next().value!)
  picture.catch(() => decoded.delete(url))
  return picture
}

/**
 * The drawing of a page. Its URL, empty while nothing is drawn, is kept in a reactive place of the host:
 * `new Bitmap(toRef(reading.handpic, pageId))`.
 */
export class Bitmap extends Raster<string> {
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

  async picture() {
    const url = this.version
    return url ? new Painting(await decode(url), () => decode(url)) : undefined
  }

  /** Returns what is drawn on: a new picture, or the one there is, with the room that the page has got below it since. */
  private async ground(blank: Size) {
    const picture = await this.picture()
    if (!picture) return new Painting(blank)
    const height = Math.floor((picture.width * blank.height) / blank.width)
    return height > picture.height ? picture.extend({ width: picture.width, height }) : picture
  }

  read = (blank: Size) => this.enqueue(() => this.ground(blank))

  change = (draw: Draw, blank: Size) => this.enqueueChange(async () => this.paint(draw, await this.ground(blank)))

  /** It is as wide as the page, and may reach further down than the page does now. */
  override sizeOn = ({ width }: Size, picture: Size) => ({ width, height: (width * picture.height) / picture.width })

  cleared = () => ''

  protected async show(painting: Painting) {
    const { url, picture } = await inWorker('store', painting)
    void decode(url, Promise.resolve(picture))
    this.version = url
  }

  protected noteVersion() {
    const url = this.version
    return () => ({ undo: () => void (this.version = url), picture: { countBytes: () => url.length } })
  }
}
