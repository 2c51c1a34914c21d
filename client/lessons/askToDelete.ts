import { getDeletionEffects } from '../core/api/lesson'
import { askAbout, type Named } from '../kit/messages'

/** Asks before lessons are deleted, and says how many people bought them and how many learning records of children go with them. */
export async function askToDelete(lessons: Named | Named[]) {
  const { buyers, results } = await getDeletionEffects([lessons].flat().map(({ ID }) => ID))
  const effects = [
    buyers ? `有 ${buyers} 人已经购买，他们在有效期内还可以继续使用。` : '',
    results ? `孩子们的 ${results} 条学习记录会一起删除。` : '',
  ]
  return askAbout('删除', lessons, {}, effects.join(''))
}
