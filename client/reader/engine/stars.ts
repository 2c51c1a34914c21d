import { isPlacedPage } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import { notifyInfo } from '../../kit/messages'
import { speechOver } from '../../play/narration'
import { withoutFound } from '../../play/ordering'
import { isFilling, taskOn } from '../../play/pageKinds'
import { useTask, wait } from '../../play/task'
import type { Happening } from './play'
import { reading } from './reading'
import { isFound, type ReaderState, starStates } from './state'

/** Returns whether a wrong choice has cost the child a star that the page would have shown. */
export const isStarMissed = ({ showstar, runItem }: ReaderState) =>
  showstar === starStates.forfeited && !!runItem?.itemvstars?.some(({ Star }) => Star > 0)

/**
 * How a star is earned: a page earns its star when the last of its right answers is found (`getCorrectItem` lists them),
 * unless a wrong answer was chosen in its grid since the page was entered. Medals follow from the number of stars.
 * `trigger` plays the sound and follows the link of a star or medal element.
 */
export function useStars(state: ReaderState, happen: (happening: Happening) => void, trigger: (element: Item0) => void) {
  // The clocks drive what is visible and run on when reading stops; the triggers are cancelled then.
  const [starClock, medalClock] = [useTask(), useTask()]
  const [starTriggers, medalTriggers] = [useTask(), useTask()]

  /** Marks a right answer as found; the last one completes a question page and earns the star. */
  function setSMeffect(id: number) {
    const answer = state.items0.find(({ ID }) => ID === id)
    if (!answer) return
    const page = state.runItem!
    const isFilled = (other: Item0) => isFilling(taskOn(page, other)) && isFound(page, other)
    if (isFilling(taskOn(page, answer))) reading.filled.add(id)
    // What was filled in on this page in another pane counts too.
    state.items0 = withoutFound(state.items0, id).filter((other) => !isFilled(other))
    if (state.items0.length) return
    state.isSolved = true
    if (state.showstar === starStates.available) earnStar()
    else if (isStarMissed(state)) notifyInfo('答对了！第一次就选对，才有星星。')
    happen({ what: 'solved', praised: !isPlacedPage(page.Type) })
  }

  /** A wrong choice forfeits the star of a page that has none yet. */
  function forfeitStar() {
    if (!reading.getstars.includes(state.runItem!.ID)) state.showstar = starStates.forfeited
  }

  /** Where the navigation is hidden, nobody could pass a question that he can't answer. It is given up after three misses. */
  function noteMiss(id: number) {
    state.missed.push(id)
    if (!reading.lesson!.Hidenav || state.missed.filter((each) => each === id).length < 3) return
    forfeitStar()
    setSMeffect(id)
  }

  /**
   * The star counts at once. Its elements are triggered a second after they appear, or after the star hides them, but never
   * while somebody is speaking.
   */
  function earnStar() {
    const { ID, itemvstars = [] } = state.runItem!
    if (!reading.getstars.includes(ID)) reading.getstars.push(ID)
    state.showstar = starStates.earned
    starClock.begin(async (signal) => {
      for (state.starEffect = 0; ; state.starEffect++) await wait(1, signal)
    })
    starTriggers.begin((signal) =>
      Promise.all(
        itemvstars
          .filter(({ Star }) => Star)
          .map(async (star) => {
            await wait(star.Star > 0 ? star.Star + 1 : 1, signal)
            await speechOver(signal)
            trigger(star)
          }),
      ),
    )
    startMedals()
  }

  /** A medal is triggered once, when the lesson has exactly its number of stars. */
  function startMedals() {
    const { itemvmedals = [] } = state.runItem!
    if (!itemvmedals.length) return
    medalClock.begin(async (signal) => {
      for (state.medalEffect = 0; ; state.medalEffect++) await wait(2, signal)
    })
    medalTriggers.begin(async (signal) => {
      await wait(2, signal)
      await speechOver(signal)
      itemvmedals.filter(({ Medal }) => Math.abs(Medal) === reading.getstars.length).forEach(trigger)
    })
  }

  function cancelPending() {
    starTriggers.stop()
    medalTriggers.stop()
  }

  /** Ends the effects of the previous page and starts the medals of the current one. */
  function resetForPage() {
    starClock.stop()
    medalClock.stop()
    cancelPending()
    if (state.runItem) startMedals()
  }

  return { setSMeffect, noteMiss, forfeitStar, resetForPage, cancelPending }
}
export type Stars = ReturnType<typeof useStars>
