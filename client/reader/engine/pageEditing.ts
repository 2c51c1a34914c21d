import { markRaw } from 'vue'
import type { Item } from '../../../records/item'
import { common } from '../../core/common'
import { sourceOnScreen } from '../../core/lessonSource'
import { rootWindow, stopPanes } from '../../core/rootWindow'
import { editPages, type PageEdit } from '../../offline/pageEdits'
import { lessonForReply } from '../../offline/replies'
import { lessonOf } from '../../offline/store'
import { savehand } from './drawings'
import { followMainPane, turnAllPanes } from './linkedPanes'
import type { Reader } from './reader'
import { reading } from './reading'

/**
 * Returns how the pages of a lesson file are edited while it plays. The edits go to the file's own lesson, so no answer gets into
 * it, and drawings stay with their pages.
 */
export function pageEditing({ state, handleCurrentChange, turnTo }: Reader) {
  async function edit(change: PageEdit, { ID, Lid }: Pick<Item, 'ID' | 'Lid'> = state.runItem!, stays = false) {
    const isOnScreen = () => reading.lesson?.ID === Lid && sourceOnScreen().isFile
    if (isOnScreen()) stopPanes()
    await savehand()
    const { shown, number, follow } = editPages(Lid, ID, change)
    // An import may go on after the lesson was left.
    if (!isOnScreen()) return shown
    Object.assign(reading.saved, follow(reading.saved))
    Object.assign(reading, follow(reading), { lesson: markRaw(lessonForReply(lessonOf(Lid), rootWindow.Lessonaudioid)) })
    turnAllPanes()
    if (stays) turnTo(number)
    else handleCurrentChange(number)
    if (common.split) followMainPane()
    return shown
  }
  return { page: () => state.runItem!, number: () => state.currentPage, total: () => state.total, edit }
}
