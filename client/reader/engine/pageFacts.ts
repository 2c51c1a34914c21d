import { isPlacedPage } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { common } from '../../core/common'
import { getCorrectItem, isFilling, taskOn } from '../../play/pageKinds'
import { isDone } from './answers'
import { isMute, readable } from './autoplay'
import type { PageFacts } from './play'
import { reading, writingOn } from './reading'
import type { ReaderState } from './state'

/** Returns what the page in a pane says to `next`. */
export function pageFacts(state: ReaderState): PageFacts {
  const page = () => state.runItem!
  const find = (id: number) => state.elements.find(({ ID }) => ID === id)!
  const task = (element: Item0) => taskOn(page(), element)
  /** What is filled in is not asked again, and nothing is when the page is solved. */
  const isAnswered = (element: Item0) =>
    isFilling(task(element)) ? state.isSolved || isDone(state.given, element.ID) : state.isSolved && task(element) === 'choose'
  const hasQuestion = () => !state.isSolved && getCorrectItem(page()).length > 0
  return {
    get isPlaced() {
      return isPlacedPage(page().Type)
    },
    isSolved: () => state.isSolved,
    hasQuestion,
    asks: () => hasQuestion() || openAreas(state).length > 0,
    // Where the navigation is hidden, and in a film, such a page has always turned by itself.
    isOpenEnded: () =>
      !common.filmlist &&
      !common.showstaytiemI &&
      !reading.lesson?.Hidenav &&
      (isMute(page()) || state.elements.some((element) => task(element) === 'follow')),
    elementAfter(id) {
      if (!isPlacedPage(page().Type)) return undefined
      const rest = state.elements.slice(state.elements.findIndex(({ ID }) => ID === id) + 1)
      return readable(rest, Boolean(common.breaker0)).find((element) => !isAnswered(element))?.ID
    },
    current: () => (state.runItem0 ? state.currentID : 0),
    taskOf: (id) => task(find(id)),
    isAnswered: (id) => isAnswered(find(id)),
  }
}

/** Returns the page's writing areas that are still empty. */
export const openAreas = ({ runItem }: ReaderState): Item0[] =>
  runItem && isPlacedPage(runItem.Type) ? (runItem.itemvhands ?? []).filter((area) => !writingOn(area)) : []
