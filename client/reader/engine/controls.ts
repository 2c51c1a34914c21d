/*
 * Turns a pane's state and the injected movement and reading functions into one object of commands
 * for the play settings. Each command looks at `state` when it is called, so the object stays
 * valid as pages change. Next and previous go by steps while `hasSteps()` holds, and by whole
 * pages otherwise.
 */
import { isPause, type Item0 } from '../../../records/item0'
import { common } from '../../core/common'
import { EventBus } from '../../core/eventBus'
import type { ReaderControls } from '../../core/rootWindow'
import { notifyError } from '../../kit/messages'
import { turnLinkedPanes } from './linkedPanes'
import type { ReaderState } from './state'
import type { createStepping } from './stepping'
import type { Turning } from './turning'

type Dependencies = Pick<Turning, 'forword1' | 'back1'> &
  ReturnType<typeof createStepping> & { read(id: number): void; clickLink(element: Item0): void; stop(): void }

/** Returns the commands that the play settings give to a pane. */
export function createControls(state: ReaderState, dependencies: Dependencies): ReaderControls {
  const { read, forword1, back1, hasSteps, forword0, back0, clickLink, stop } = dependencies
  const next = () => (hasSteps() ? forword0() : forword1(true))
  const nothingToRead = () => notifyError('没有可播放的记录!')

  function readAgain() {
    const element = state.runItem0
    const staticElement = state.runItem?.itemvstatics?.find(({ ID }) => ID === state.staticID)
    if (!state.elements.length) return nothingToRead()
    // With elements on the page but none current, reading again means moving on to the next one.
    if (!element && !staticElement) return next()
    // A click on a static element that is speaking would only stop it.
    stop()
    if (element && isPause(element)) return nothingToRead()
    // A static element with a sound takes precedence over the current element.
    if (staticElement?.Aufilename) clickLink(staticElement)
    else if (element?.Aufilename) {
      if (hasSteps()) read(element.ID)
    } else {
      EventBus.emit('seek-audio', 0)
      EventBus.emit('play-audio')
    }
  }

  return {
    // Without a current page or element the times fall back to 0 and 1.
    staytimes: () => ({ page: state.runItem?.Staytime ?? 0, element: state.runItem0?.Staytime ?? 1 }),
    restartRepeats() {
      const { repeatL, repeatP, repeatI, repeatIf } = common
      // The counters in `state` start over from the settings in `common`, which stay unchanged.
      // With `repeatI` 2 and `repeatIf` 1, `state.repeatI` becomes 3.
      Object.assign(state, { repeatL, repeatP, repeatI: repeatI + repeatIf })
    },
    previous: () => (hasSteps() ? back0() : back1()),
    next,
    readAgain,
    previousPage: () => back1(),
    nextPage: () => forword1(true),
    turnLinkedPanes: () => turnLinkedPanes(state),
  }
}
