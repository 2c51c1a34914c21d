import { watch } from 'vue'
import { common } from '../core/common'
import { toDataUrl } from '../core/files/content'
import { findLeft, type Left } from '../core/leftStore'
import { workCopy } from '../core/leftWork'
import { copyUnsaved, holdWork, settleWork } from '../core/unsaved'
import type { WhiteboardOpening } from '../core/whiteboard'
import { type Drawing, redraw, type WrittenStroke } from '../ink/drawing'
import type { Box } from '../kit/box'
import { notifyError } from '../kit/messages'
import { maxUploadBytes } from '../kit/pickFiles'
import type { Answer } from './answer'
import type { Boards } from './boards'
import { exportSheet } from './pictureCommands'
import { reportUpload } from './reportUpload'
import { loaderOf, type Sheet } from './Sheet'

interface LeftBoard extends Left {
  /** the saved board that it changes */
  id: number | null
  /** a URL, '' for none */
  picture: string
  size: Sheet['size']
  /** Without it the board is as large as the picture. */
  board?: Box
}

interface Shown {
  boards: Boards
  opening(): WhiteboardOpening
  /** the sheet with the opener's picture, while there is one */
  openersSheet(): Sheet | undefined
  answer(): Answer | undefined
  /** Returns the drawing on a sheet that is on screen. */
  drawingOn(sheet: Sheet): Drawing | undefined
}

/** Holds what is drawn on the whiteboard: on the user's own sheet, which outlasts the dialog, and on the picture of an opener. */
export function holdDrawings({ boards, opening, openersSheet, answer, drawingOn }: Shown) {
  const isPending = (sheet: Sheet) => sheet.isBusy || sheet.unmerged.length > 0 || !!drawingOn(sheet)?.isBusy()
  const hasStamp = (sheet: Sheet) => !!drawingOn(sheet)?.hasStamp()
  const isUnsaved = (sheet: Sheet) => !sheet.isStored || isPending(sheet) || hasStamp(sheet)
  const settle = async (sheet: Sheet) => (drawingOn(sheet) ?? sheet).settled()

  /** Stores what was drawn until now. What is drawn meanwhile stays unsaved. */
  async function store(sheet: Sheet, upload: (file: File, size: Sheet['size']) => Promise<boolean>) {
    void drawingOn(sheet)?.pasteStamp()
    await settle(sheet)
    const isWhole = !isPending(sheet)
    const taken = await exportSheet(sheet, { maxBytes: maxUploadBytes() })
    if (taken && !isWhole) notifyError('有些笔迹写不进图片，请再试一次！')
    if (!taken || !isWhole || !(await upload(taken.file, taken.version.size))) return false
    sheet.setStored(taken.version)
    void copyUnsaved()
    return true
  }

  async function saveBoard() {
    if (!boards.current && !(await boards.editBoard())) return false
    // Another board may be open by the time that the file is encoded.
    const { sheet, current } = boards
    const isStored = await store(sheet, (file, size) => boards.upload(file, size, current))
    if (isStored) await boards.getWhiteboard()
    return isStored
  }

  async function savePicture() {
    const target = opening()
    if (!('save' in target)) return false
    return store(openersSheet()!, (file) => reportUpload(target.save(file), target.mode === 'picture' ? undefined : ''))
  }

  /** the version that was copied last */
  let copied: unknown
  const copy = workCopy<LeftBoard>({
    kind: 'board',
    // A guest who signs in keeps his board.
    get owner() {
      return common.userID
    },
  })
  async function forget() {
    copied = undefined
    await copy.forget()
  }
  watch(
    () => boards.sheet,
    (sheet) => {
      // What was on the sheet before is saved or given up.
      void forget()
      const first = () => ({
        id: boards.Wbid,
        picture: boards.current?.Picfilename ?? '',
        size: { ...sheet.size },
        board: { ...sheet.board.value },
      })
      sheet.notes = copy.notesOn({}, first)
    },
    { immediate: true, flush: 'sync' },
  )

  /** Brings back what a page that was closed unasked had on the user's own sheet. It is still unsaved. */
  async function resume() {
    const { sheet } = boards
    // Strokes that were written meanwhile wait on the pad, and come on top. Another picture stays, and the older one waits.
    const isFree = () => boards.sheet === sheet && !sheet.version.load
    const left = (await findLeft<LeftBoard>('board', common.userID)).at(-1)
    if (!left || !isFree()) return
    await copy.resume(left, async ({ id, picture, size, board, notes = [] }) => {
      await sheet.enqueue(() => {
        if (!isFree()) throw new Error('Something else was drawn meanwhile')
        boards.Wbid = id
        sheet.setPicture({ load: picture ? loaderOf(picture) : undefined, size })
        if (board) sheet.board.value = board
      })
      if (notes.length) await redraw(sheet, notes as WrittenStroke[])
    })
  }
  watch(
    () => common.userID,
    // Whoever comes after another user gets a whiteboard of his own.
    (_, before) => before || resume().catch(console.error),
    { immediate: true },
  )

  return {
    own: holdWork({
      goesWith: 'session',
      name: () => '白板上画的',
      isUnsaved: () => isUnsaved(boards.sheet),
      settle: () => settle(boards.sheet),
      // A guest can only download it.
      get save() {
        return common.userID ? saveBoard : undefined
      },
      async putAside() {
        await settleWork(this)
        const { sheet } = boards
        if (sheet.version.load === copied) return
        const id = boards.Wbid
        await copy.put(async () => {
          const taken = await exportSheet(sheet)
          if (!taken) throw new Error('The whiteboard could not be copied')
          copied = taken.version.load
          return { id, picture: await toDataUrl(taken.file), size: taken.version.size }
        })
      },
      forget,
    }),
    openers: holdWork({
      get goesWith() {
        return answer() ? 'screen' : 'session'
      },
      name: () => (answer() ? '手写区里写的' : '图片上画的'),
      isUnsaved() {
        const sheet = openersSheet()
        // What is written in a writing area belongs to its lesson as soon as it is handed over.
        return !!sheet && (answer() ? isPending(sheet) || hasStamp(sheet) || answer()!.isBusy() : isUnsaved(sheet))
      },
      async settle() {
        const sheet = openersSheet()
        if (!sheet) return
        await settle(sheet)
        await answer()?.settle()
        if (answer() && isPending(sheet)) throw new Error('Strokes could not be merged')
      },
      get save() {
        return 'save' in opening() ? savePicture : undefined
      },
    }),
  }
}
