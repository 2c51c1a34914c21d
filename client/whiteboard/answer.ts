import { ref, watch } from 'vue'
import { toDataUrl } from '../core/files/content'
import type { AnswerOpening } from '../core/whiteboard'
import type { Drawing } from '../ink/drawing'
import { createContext, loadPicture } from '../ink/pictures'
import { notifyError } from '../kit/messages'
import { maxUploadBytes, pickPicture } from '../kit/pickFiles'
import { composition } from './geometry'
import { toFile } from './inWorker'
import { reportUpload } from './reportUpload'
import type { Sheet } from './Sheet'
import type { Workspace } from './workspace'

/** Hands every change of a writing area's sheet to its opener, until `finish`. An untouched area hands over nothing. */
export function createAnswer(sheet: Sheet, { url, underlay: firstUnderlay, write, owner }: AnswerOpening) {
  const underlay = ref(firstUnderlay)
  /** An earlier answer, and what has been merged into it, never goes into the underlay. */
  let holdsEarlierAnswer = !!url

  const stopWatching = watch(
    () => sheet.version.load,
    (load) => sheet.enqueue(async () => write(load ? await toDataUrl(await toFile(await load())) : '')),
    { flush: 'sync' },
  )

  /** Stores the underlay with all that was drawn or uploaded over it. */
  async function saveUnderlay(drawing: Drawing) {
    const ground = await loadPicture(underlay.value).catch(() => notifyError('背景图片加载失败！'))
    if (!ground) return
    await sheet.settled()
    const context = createContext(composition(ground, sheet.size, sheet.size).canvas)
    for (const layer of [ground, holdsEarlierAnswer ? undefined : await sheet.picture()])
      if (layer) context.drawImage(layer, 0, 0, context.canvas.width, context.canvas.height)
    await drawing.copyStrokes(context)
    const file = await toFile(context.canvas, { maxBytes: maxUploadBytes() })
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
    async upload({ picture, mayDrop, whileBusy }: Workspace) {
      const file = await pickPicture()
      if (!file || !(await mayDrop())) return
      await whileBusy(async () => {
        if (await picture.take(file)) holdsEarlierAnswer = false
      })
    },

    /** Resolves when the last change has been handed over. */
    async finish() {
      await sheet.settled()
      stopWatching()
      await sheet.settled()
    },
  }
}
export type Answer = ReturnType<typeof createAnswer>
