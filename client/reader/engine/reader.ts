import { pageTypes } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import type { PaneName } from '../../core/common'
import { useTask } from '../../play/task'
import { answering } from './answering'
import { isPause } from './answers'
import { choosing } from './choosing'
import { cueing } from './cueing'
import { following } from './following'
import { matching } from './matching'
import { joinPanes } from './linkedPanes'
import type { Reader, ReaderHost } from './types'
import { playing } from './playing'
import { change } from './reading'
import { readerState } from './state'

/** The reader of one pane, speaking through the window's player. */
export function useReader(pane: PaneName, host: ReaderHost): Reader {
  const main = useTask()
  const reader = { ...readerState(pane), ...host } as Reader
  joinPanes(reader)
  return Object.assign(
    reader,
    answering(reader),
    matching(reader),
    playing(reader, main),
    following(reader, main),
    choosing(reader, main),
    cueing(reader, main),
    { clickElement },
  )

  function clickElement(element: Item0) {
    const { state } = reader
    if (isPause(element)) return switchPause(element)
    // Its keyboard is open.
    if (element.Correct === 3) return
    // A second click on what is being read ends it. On a reading page its effect face takes that click.
    const again = state.currentID === element.ID && state.haveread !== 0
    if (!again || state.runItem?.Type === pageTypes.reading) reader.readFrom(element)
    else if (!state.playing) reader.clickItem1()
  }

  /** Reading no longer stops here, or does again. A pause that has stopped it lets it go on behind. */
  function switchPause(element: Item0) {
    const { state } = reader
    if (element.Correct === 4 && state.currentID === element.ID) {
      const next = state.elements.slice(state.elements.indexOf(element) + 1).find((other) => !isPause(other))
      if (next) state.currentID = next.ID
    }
    change(element, { Correct: element.Correct === 4 ? 5 : 4 })
  }
}
