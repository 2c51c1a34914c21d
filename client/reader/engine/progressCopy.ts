import { common } from '../../core/common'
import type { Left } from '../../core/leftStore'
import { lessonCopy, type Notes } from '../../core/leftWork'
import { sourceOnScreen } from '../../core/lessonSource'
import { settleWork } from '../../core/unsaved'
import { reading } from './reading'
import { noteProgress, savedResults, showAsWorkedOn, whatWasShown } from './results'

/** Where something is written: on a page, or on a handwriting area with the picture that it had at first. */
export type Surface = { page: number } | { handArea: number; Picfilename: string }

interface Progress extends ReturnType<typeof noteProgress>, Left {
  /** so that a later start can go on with it also on a device that is held another way */
  Shown: string
  /** Saving it there is the same write as a save that was not answered here, and replaces the same record. */
  saveKey?: string
  opened?: typeof savedResults.opened
}

/** Only users keep results of lessons on the server, but everybody can keep those of a lesson file in it. */
export const canSave = () => common.userID > 0 || sourceOnScreen().isFile

let copy: ReturnType<typeof lessonCopy<Progress>> | undefined

/** Returns the copy of what is done in the lesson on screen. */
function progressCopy() {
  if (!copy?.isOf(reading.lesson!)) {
    // It may be that of the film's last lesson.
    void copy?.forget()
    copy = lessonCopy<Progress>('reading', reading.lesson!)
  }
  return copy
}

const currentProgress = (): Progress => ({
  ...noteProgress(),
  Shown: whatWasShown(),
  saveKey: reading.saveKey,
  opened: savedResults.opened && { ...savedResults.opened },
  offer: progressCopy().offer,
})

/** Returns what notes the strokes on a surface, unless they can't be kept anyway. */
export const notesOn = (surface: Surface): Notes | undefined =>
  canSave() ? progressCopy().notesOn(surface, currentProgress) : undefined

export async function copyProgress() {
  // An open writing area is copied too. It first merges its strokes, and then hands them over.
  await settleWork('screen')
  await progressCopy().put(async () => {
    await settleWork('screen')
    return currentProgress()
  })
}

export const forgetProgress = async () => copy?.forget()

/**
 * Brings back what was unsaved when the page was closed. It is still unsaved. `goOn` draws the strokes that were noted since the
 * last copy, and shows where the child was, before all of it is copied again.
 */
export const resumeProgress = (goOn: (notes: object[]) => Promise<unknown>) =>
  progressCopy().resume(async ({ getstars, result, handpic, Shown, saveKey, opened, notes = [] }) => {
    Object.assign(reading, { getstars, result, handpic, saveKey: saveKey ?? reading.saveKey })
    savedResults.opened = opened
    showAsWorkedOn({ Shown })
    await goOn(notes)
  })
