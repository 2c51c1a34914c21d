import type { Ref } from 'vue'
import type { Drawing } from '../ink/drawing'
import type { Size } from '../ink/pictures'
import type { Box } from '../kit/box'
import { pictureCommands } from './pictureCommands'
import type { Sheet } from './Sheet'

/** Returns what the panels work with while a sheet is on screen. */
export function createWorkspace(sheet: Sheet, drawing: Drawing, busy: Ref<boolean>, room: () => Size) {
  let cachedBoard: Box | undefined

  return {
    sheet,
    picture: pictureCommands(sheet, drawing, room),

    /** The cache holds the board's rectangle too. */
    drawing: {
      ...drawing,
      cache() {
        cachedBoard = { ...sheet.board.value }
        return drawing.cache()
      },
      async restoreDrawpic() {
        await drawing.restoreDrawpic()
        if (cachedBoard) sheet.board.value = { ...cachedBoard }
      },
    } satisfies Drawing,

    /** Runs a command while the sheet takes no ink. A second command meanwhile, as from a double click, is dropped. */
    async whileBusy(command: () => unknown) {
      if (busy.value) return
      busy.value = true
      try {
        await command()
      } finally {
        busy.value = false
      }
    },
  }
}
export type Workspace = ReturnType<typeof createWorkspace>
