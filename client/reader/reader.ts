/*
 * Assembles one pane's reader from its state, the host's functions and the parts for answering,
 * playing, following and choosing, and decides what a click on an element does.
 */
import type { Item0 } from '../../records/item0'
import type { PaneName } from '../core/common'
import { useTask } from '../play/task'
import { answering } from './answering'
import { isPause } from './answers'
import { choosing } from './choosing'
import { following } from './following'
import type { Reader, ReaderHost } from './parts'
import { playing } from './playing'
import { change } from './reading'
import { readerState } from './state'

/** The reader of one pane, speaking through the window's player. */
export function useReader(pane: PaneName, host: ReaderHost): Reader {
  const main = useTask()
  // The parts receive this object before their methods are on it, so they can call each other only
  // after the assembly, while `state` must be there from the start.
  const reader = { ...readerState(pane), ...host } as Reader
  return Object.assign(
    reader,
    answering(reader),
    playing(reader, main),
    following(reader, { main, star: useTask(), medal: useTask(), delayed: useTask() }),
    choosing(reader, main),
    { clickElement },
  )

  function clickElement(element: Item0) {
    const { state } = reader
    if (isPause(element)) return change(element, { Correct: element.Correct === 4 ? 5 : 4 })
    // A second click on what is being read ends it.
    if (state.currentID === element.ID && state.haveread !== 0 && state.stay) return reader.clickItem1()
    // While playing, a click on the element being read comes here too and starts it over.
    reader.readFrom(element)
  }
}
