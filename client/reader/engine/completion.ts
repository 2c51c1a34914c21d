import { watch } from 'vue'
import { isPlacedPage, type Item, pageTypes } from '../../../records/item'
import { common } from '../../core/common'
import { effectsOver, speak } from '../../play/narration'
import { type Task, wait } from '../../play/task'
import { isMute } from './answers'
import { isFilledIn, reading, writingOn } from './reading'
import { isStarMissed } from './stars'
import { type ReaderState, starStates } from './state'

/** A child sees a star, or reads why there is none, for this many seconds before the page turns. */
const starStay = 4

const hasEmptyArea = (page: Item) => isPlacedPage(page.Type) && !!page.itemvhands?.some((element) => !writingOn(element))
/** A mute page stays until the child turns it, if he can. */
const staysMute = (page: Item) => !common.filmlist && !common.showstaytiemI && !reading.lesson?.Hidenav && isMute(page)
/** A place to write on waits until it is written on. */
const waitsForChild = (page: Item) => hasEmptyArea(page) || staysMute(page)

/** Returns whether nothing more happens on a page that plays until the child turns it. */
export const awaitsTurn = ({ runItem, playing, staysOpen }: ReaderState) =>
  !!runItem && playing && (staysOpen || (staysMute(runItem) && !hasEmptyArea(runItem)))

/**
 * Turns the page while playing, because it is complete and nobody speaks. Whatever the child taps meanwhile is heard first,
 * and can't keep the page from turning.
 */
export function turnCompletedPages(state: ReaderState, narration: Task, turn: () => void) {
  const pageStay = () => (common.showstaytiemI ? common.staytiemI : state.runItem!.Staytime)
  const isComplete = () =>
    state.isComplete ||
    // The last statement may have been filled in on the same page in another pane.
    (state.runItem!.Type === pageTypes.relation && state.items0.every(isFilledIn)) ||
    // Where nothing is read, the page is complete when its video is over.
    (state.videoOver && !state.elements.length)

  async function finishPage(signal: AbortSignal) {
    const { Aufilename0, itemvstars = [] } = state.runItem!
    await effectsOver(signal)
    if (state.owesAnswerSound) {
      state.owesAnswerSound = false
      await speak({ file: Aufilename0, lead: 0 }, { signal, progress: () => undefined })
    }
    if (!isDue()) return
    // Stars appear `Star - 1` seconds after the last answer.
    const stars = itemvstars.filter(({ Star }) => Star > 0).map(({ Star }) => Star - 1)
    if (state.showstar === starStates.earned && stars.length) await wait(Math.max(...stars) + starStay, signal)
    else if (state.isSolved && isStarMissed(state)) await wait(starStay, signal)
    await effectsOver(signal)
    await wait(pageStay(), signal)
    if (state.playing) turn()
  }

  const isDue = () => state.playing && isComplete() && !state.staysOpen && !waitsForChild(state.runItem!)
  watch(
    () => !narration.isRunning.value && (state.owesAnswerSound || isDue()),
    (mayFinish) => mayFinish && narration.begin(finishPage),
  )
}
