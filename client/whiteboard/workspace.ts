import type { Ref } from 'vue'
import { mayLeave, type Work } from '../core/unsaved'
import type { Drawing } from '../ink/drawing'
import type { Size } from '../ink/pictures'
import type { Tools } from '../ink/tools'
import type { Box } from '../kit/box'
import { notifyError } from '../kit/messages'
import { pictureCommands } from './pictureCommands'
import type { Sheet } from './Sheet'

/** What outlasts the sheet on screen. */
export interface Desk {
  tools: Tools
  busy: Ref<boolean>
  /** The cached picture with its board. It can be restored into the sheet of a later opening. */
  cached?: { version: unknown; board: Box }
  /** Returns the size of the largest drawing area. */
  room(): Size
}

/** Returns what the panels work with while a sheet is on screen. */
export function createWorkspace(sheet: Sheet, drawing: Drawing, desk: Desk, work: Work) {
  const { tools, busy, room } = desk
  let running: unknown

  /** Returns a command on the overlay box that, while strokes wait on the pad, only merges them. */
  const onEmptyPad =
    <Args extends unknown[], Result>(command: (...args: Args) => Promise<Result>) =>
    async (...args: Args) => {
      if (!drawing.hasStrokes()) return command(...args)
      notifyError('正在保存白板，请稍后再试！')
      return void (await drawing.merge())
    }

  return {
    sheet,
    picture: pictureCommands(sheet, drawing, room, () => !!work.save),

    drawing: {
      ...drawing,
      drawBorder: onEmptyPad(drawing.drawBorder),
      copyImg: onEmptyPad(drawing.copyImg),
      fillBox: onEmptyPad((colour: string) => {
        tools.padShown = false
        return drawing.fillBox(colour)
      }),
      async cache() {
        desk.cached = { board: { ...sheet.board.value }, version: await drawing.cache() }
      },
      async restoreDrawpic() {
        const { cached } = desk
        await drawing.restoreDrawpic(cached?.version)
        if (cached) sheet.board.value = { ...cached.board }
      },
    } satisfies Drawing,

    /** Saves the picture on screen, shows the outcome, and returns whether that succeeded. */
    save: async () => !!(await work.save?.()),

    /** Returns whether the picture may be dropped: all of it is stored, or the user saves it or gives it up. */
    async mayDrop() {
      await Promise.allSettled([running])
      return mayLeave(work)
    },

    forgetCache: () => void (desk.cached = undefined),

    /** Runs a command while the sheet takes no ink. A second command meanwhile, as from a double click, is dropped. */
    async whileBusy(command: () => unknown) {
      if (busy.value) return
      busy.value = true
      try {
        await (running = command())
      } finally {
        busy.value = false
      }
    },
  }
}
export type Workspace = ReturnType<typeof createWorkspace>
