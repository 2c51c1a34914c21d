import { isPlacedPage } from '../../../records/item'
import { ask } from '../../kit/messages'
import type { Reader } from './types'

const turns = (question: string) => ask(question, { yes: '是', no: '否' })

/** From element to element, in the order of their numbers. Beyond the last and the first one lies another page. */
export function stepping({ state, ...reader }: Reader) {
  /** Whether the page on show has elements to step to: a step is a click, and must choose no answer in a grid. */
  const hasSteps = () => !!state.runItem && isPlacedPage(state.runItem.Type) && state.elements.length > 0
  const inOrder = () => (hasSteps() ? state.elements.toSorted((a, b) => a.Seq - b.Seq || a.ID - b.ID) : [])
  const place = () => inOrder().findIndex(({ ID }) => ID === state.currentID)

  async function forword0() {
    const next = inOrder()[place() + 1]
    if (next) reader.readFrom(next)
    else if ((await turns('已经到达最后一条记录，是否翻到下一页？')) === 'yes') reader.forword1(true)
  }

  async function back0() {
    const before = inOrder()[Math.max(0, place()) - 1]
    if (before) reader.readFrom(before)
    else if ((await turns('已经到达第一条记录，是否翻到上一页？')) === 'yes') reader.back1()
  }

  return { hasSteps, forword0, back0 }
}
