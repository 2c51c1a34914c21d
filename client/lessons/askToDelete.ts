import { countResults } from '../core/api/lesson'
import { askAbout } from '../kit/messages'

/** Asks before lessons are deleted, and says how many learning records of children go with them. */
export async function askToDelete(ids: number | number[]) {
  const records = await countResults([ids].flat())
  return askAbout('删除', ids, {}, records ? `孩子们的 ${records} 条学习记录会一起删除，无法恢复！` : '')
}
