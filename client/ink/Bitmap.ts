import { markRaw } from 'vue'
import { runWorker } from '../core/files/worker'
import { createContext, type Drawable, loadPicture, type Size } from './pictures'
import type { StrokeGroup } from './strokes'

/** Paints on a copy of a bitmap, in its own pixels. It returns false when it has changed nothing. */
export type Draw = (context: OffscreenCanvasRenderingContext2D) => unknown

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
  const worker = new Worker(new URL('./encodeWorker.ts', import.meta.url), { type: 'module' })
  return runWorker<{ picture: ImageBitmap; url: string }>(worker, picture, [picture])
}

/**
 * The picture of a page or board. Its URL, empty while nothing is drawn, is kept in a reactive place of the host:
 * `new Bitmap(toRef(board, 'Picfilename'))`. Changes run one after another, and the old picture stays until the new one
 * is ready.
 */
export class Bitmap {
  /** for the `key` of its surface */
  readonly key = Symbol('bitmap')
  /** Strokes that could not be merged before their surface went away. The next surface shows them again. */
  unmerged: StrokeGroup[] = []
  private queue: Promise<unknown> = Promise.resolve()

  constructor(private place: { value: string | null | undefined }) {
    markRaw(this)
  }

  get url() {
    return this.place.value ?? ''
  }

  /** Returns the decoded picture, or undefined when there is none. Rejects when it cannot be loaded. */
  async picture(): Promise<Drawable | undefined> {
    const { url } = this
    return url ? remember(url, decoded.get(url) ?? loadPicture(url)) : undefined
  }

  /** Runs a task after the changes that were asked for before it, whether or not they succeeded. */
  enqueue<T>(task: () => T | Promise<T>): Promise<T> {
    const result = this.queue.then(task, task)
    this.queue = result
    return result
  }

  /** Returns the URL once the changes asked for so far are done. */
  settled = () => this.enqueue(() => this.url)

  /** Returns a canvas with a copy of the picture, or a transparent one of the size `blank`. */
  private async copy(blank: Size) {
    const picture = await this.picture()
    const context = createContext(picture ?? blank)
    if (picture) context.drawImage(picture, 0, 0)
    return context
  }

  read = (blank: Size) => this.enqueue(() => this.copy(blank))

  /** Draws into the picture and returns its URL from before. A picture that cannot be loaded rejects and stays as it is. */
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

  /** Puts another picture in its place, '' for none, and returns the URL from before. */
  replace = (url: string) =>
    this.enqueue(() => {
      const before = this.url
      this.place.value = url
      return before
    })
}
