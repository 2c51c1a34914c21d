import { ref, watch } from 'vue'
import { toDataUrl } from '../core/files/content'
import { mayLeave, type Work } from '../core/unsaved'
import type { AnswerOpening } from '../core/whiteboard'
import type { Drawing } from '../ink/drawing'
import { inWorker, stretch, toFile } from '../ink/inWorker'
import { Painting } from '../ink/Painting'
import { loadPicture } from '../ink/pictures'
import { notifyError, notifyFailure } from '../kit/messages'
import { maxUploadBytes, pickPicture } from '../kit/pickFiles'
import { atOrigin, composition } from './geometry'
import { reportUpload } from './reportUpload'
import type { Sheet } from './Sheet'
import type { Workspace } from './workspace'

/** Hands every change of a writing area's sheet to its opener, until `stop`. An untouched area hands over nothing. */
export function createAnswer(sheet: Sheet, { url, underlay: firstUnderlay, write, owner }: AnswerOpening) {
  const underlay = ref(firstUnderlay)
  /** An earlier answer, and what has been merged into it, never goes into the underlay. */
  let holdsEarlierAnswer = !!url

  /** the version that the opener has */
  let handed = sheet.version.load
  async function handOver() {
    const { load } = sheet.version
    if (load === handed) return
    const writing = load ? await inWorker('write', await load()) : ''
    // Encoding a photograph takes seconds, so what the pen has replaced meanwhile is left out.
    if (load !== sheet.version.load) return
    write(writing)
    handed = load
  }
  let handingOver: Promise<unknown> = Promise.resolve()
  const stopWatching = watch(
    () => sheet.version.load,
    () => (handingOver = Promise.allSettled([handingOver]).then(handOver)),
    { flush: 'sync' },
  )

  /** Stores the underlay with all that was drawn or uploaded over it. */
  async function saveUnderlay(drawing: Drawing) {
    const ground = await loadPicture(underlay.value).catch(() => notifyError('背景图片加载失败！'))
    if (!ground) return
    await sheet.settled()
    const stretched = await stretch(new Painting(ground, ground), composition(ground, sheet.size, sheet.size).canvas)
    let merged = new Painting(stretched, stretched)
    const picture = holdsEarlierAnswer ? undefined : await sheet.picture()
    if (picture) {
      const layer = await stretch(picture, merged)
      merged = await merged.paint((context) => context.drawImage(layer, 0, 0), atOrigin(merged))
    }
    const file = await toFile(await drawing.withStrokes(merged), { maxBytes: maxUploadBytes() })
    if (!(await reportUpload(owner!.save(file)))) return
    underlay.value = await toDataUrl(file)
    drawing.dropStrokes()
    if (!holdsEarlierAnswer) await sheet.restart({ size: sheet.size })
  }

  return {
    underlay,
    owner,
    saveUnderlay,

    async captureUnderlay() {
      underlay.value = (await owner!.capture()) || underlay.value
    },

    /** Makes a file the sheet's picture, which `saveUnderlay` then stores. */
    async upload({ picture, drawing, whileBusy }: Workspace) {
      const file = await pickPicture()
      const isUnsaved = () => !sheet.isStored || drawing.isBusy()
      const written: Work = { goesWith: 'screen', name: () => '手写区里写的', isUnsaved, settle: drawing.settled }
      if (!file || !(await mayLeave(written))) return
      await whileBusy(async () => {
        if (await picture.take(file)) holdsEarlierAnswer = false
      })
    },

    isBusy: () => sheet.version.load !== handed,

    /** Resolves when the last change has been handed over. What failed is tried again. */
    async settle() {
      await sheet.settled()
      await Promise.allSettled([handingOver])
      await handOver().catch((error: unknown) => {
        notifyFailure('写的没有存上，请再试一次！')(error)
        throw error
      })
    },

    stop: stopWatching,
  }
}
export type Answer = ReturnType<typeof createAnswer>
