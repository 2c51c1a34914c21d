import { ref, shallowRef, watch } from 'vue'
import type { ServerReply } from '../../records/record'
import { common } from './common'
import type { Notes } from './leftWork'

interface Size {
  width: number
  height: number
}

/** Stores the picture. The whiteboard shows the reply's `msg`, if it has one. */
type Save = (file: File) => Promise<ServerReply>

/** A writing area of a page. */
export interface AnswerOpening {
  mode: 'answer'
  /** what has been written so far, '' for nothing */
  url: string
  size: Size
  /** the picture beneath the writing */
  underlay: string
  /** Gets the writing after each change: a PNG data URL, or '' when it was taken back. */
  write(url: string): void
  /** Gets the sheet, a `Raster`, as soon as it is there. What is still written on the page goes there too. */
  onSheet(sheet: object): void
  notes?: Notes
  /** Only the lesson's owner can replace the underlay. `capture` returns a picture of the page under the area, or ''. */
  owner?: { save: Save; capture(): Promise<string> }
}

/** What the whiteboard opens on, and where the result goes. Sizes are pixels on screen. */
export type WhiteboardOpening =
  /** the user's own boards */
  | { mode: 'boards' }
  /** `natural` is the picture's own size, if it is known before the file has arrived */
  | { mode: 'picture'; url: string; natural?: Size; save: Save; closesWhenSaved?: boolean }
  | AnswerOpening
  /** a picture that is only printed or downloaded */
  | { mode: 'snapshot'; url: string }
  /** the background of a page in a lesson file; saving closes the whiteboard */
  | { mode: 'pageBackground'; url: string; size: Size; save: Save }

export type WhiteboardRequest = WhiteboardOpening & { onClosed(): void }

/** The latest request to open the whiteboard. The window loads the dialog at the first one. */
export const whiteboardRequest = shallowRef<WhiteboardRequest>()

/** A screen sets this when it offers the whiteboard, so that the window loads the dialog's code before the click. */
export const expectsWhiteboard = ref(false)

/** The `key` of the whiteboard. A guest who signs in keeps his, and the next user of the device starts with one of his own. */
export const whiteboardKey = ref(0)
watch(
  () => common.userID,
  (_, before) => {
    if (!before) return
    whiteboardRequest.value = undefined
    whiteboardKey.value++
  },
)

/** Opens the whiteboard, and resolves when it is closed or opened on something else. */
export const showWhiteboard = (opening: WhiteboardOpening) =>
  new Promise<void>((onClosed) => (whiteboardRequest.value = { ...opening, onClosed }))
