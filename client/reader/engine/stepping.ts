import { isPlacedPage } from '../../../records/item'
import { ask } from '../../kit/messages'
import type { ReaderState } from './state'
import type { Turning } from './turning'

const confirmTurn = (question: string) => ask(question, { yes: '是', no: '否' })

/** Steps from element to element in the order of `Seq`. Past the last or the first one it offers to turn the page. */
export function createStepping(
  state: ReaderState,
  { read, forword1, back1 }: Pick<Turning, 'forword1' | 'back1'> & { read(id: number): void },
) {
  /** Returns whether the page has elements to step to. A grid has none, since a step would choose an answer. */
  const hasSteps = () => !!state.runItem && isPlacedPage(state.runItem.Type) && state.elements.length > 0
  const inOrder = () => (hasSteps() ? state.elements.toSorted((a, b) => a.Seq - b.Seq || a.ID - b.ID) : [])
  const currentIndex = () => inOrder().findIndex(({ ID }) => ID === state.currentID)

  /** Reads the next element. */
  async function forword0() {
    const next = inOrder()[currentIndex() + 1]
    if (next) read(next.ID)
    else if ((await confirmTurn('已经到达最后一条记录，是否翻到下一页？')) === 'yes') forword1(true)
  }

  /** Reads the previous element. */
  async function back0() {
    const before = inOrder()[Math.max(0, currentIndex()) - 1]
    if (before) read(before.ID)
    else if ((await confirmTurn('已经到达第一条记录，是否翻到上一页？')) === 'yes') back1()
  }

  return { hasSteps, forword0, back0 }
}
