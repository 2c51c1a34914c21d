import { isPlacedPage } from '../../records/item'
import type { Item0 } from '../../records/item0'
import { ask } from '../kit/messages'
import type { Reader } from './parts'

const turns = (question: string) => ask(question, { yes: '是', no: '否' })

/** From element to element, in the order of their numbers. Beyond the last and the first one lies another page. */
export function stepping({ state, ...reader }: Reader) {
  const inOrder = () => state.elements.toSorted((a, b) => a.Seq - b.Seq || a.ID - b.ID)
  const place = () => inOrder().findIndex(({ ID }) => ID === state.currentID)

  /** Whether the page on show has elements to step to. */
  const hasSteps = () => !!state.runItem && isPlacedPage(state.runItem.Type) && state.elements.length > 0

  /** Answers of a question page are only pointed at: reading one would choose it. */
  function stepTo(element: Item0) {
    if (hasSteps()) return reader.readFrom(element)
    reader.clickItem1()
    state.currentID = element.ID
  }

  async function forword0() {
    const next = inOrder()[place() + 1]
    if (next) stepTo(next)
    else if ((await turns('已经到达最后一条记录，是否翻到下一页？')) === 'yes') reader.forword1(true)
  }

  async function back0() {
    const before = inOrder()[Math.max(0, place()) - 1]
    if (before) stepTo(before)
    else if ((await turns('已经到达第一条记录，是否翻到上一页？')) === 'yes') reader.back1()
  }

  return { hasSteps, forword0, back0 }
}
