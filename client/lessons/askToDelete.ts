import { countResults } from '../core/api/lesson'
import { askAbout, type Named } from '../kit/messages'

/** Asks before lessons are deleted, and says how many learning records of children go with them. */
export async function askToDelete(lessons: Named | Named[]) {
  const records = await countResults([lessons].flat().map(({ ID }) => ID))
  return askAbout('删除', lessons, {}, records ? `孩子们的 ${records} 条学习记录会一起删除，无法恢复！` : '')
}
