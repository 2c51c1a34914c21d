import { onScopeDispose } from 'vue'
import { common, type PaneName } from '../../core/common'
import { linkedPages } from './paneLinks'
import type { Reader } from './types'

/** The readers of the panes on show. */
const readers = new Map<PaneName, Reader>()

export function joinPanes(reader: Reader) {
  const { pane } = reader.state
  readers.set(pane, reader)
  onScopeDispose(() => readers.get(pane) === reader && readers.delete(pane))
}

/** The panes linked to one that has turned follow it, silently: the pane that was turned is the one that reads. */
export function turnLinked({ state }: Reader) {
  for (const { pane, page } of linkedPages(state.pane, state.currentPage, common.split, common.splitlink)) {
    const other = readers.get(pane)
    if (other && other.state.currentPage !== page) other.turnTo(page)
  }
}
