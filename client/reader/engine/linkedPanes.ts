import { onScopeDispose } from 'vue'
import { common, type PaneName } from '../../core/common'
import { linkedPages } from './paneLinks'
import type { ReaderState } from './state'

/** The visible panes that hold a reader. */
const panes = new Map<PaneName, { state: ReaderState; turnTo(page: number): void }>()

export function registerPane(state: ReaderState, turnTo: (page: number) => void) {
  panes.set(state.pane, { state, turnTo })
  onScopeDispose(() => panes.get(state.pane)?.state === state && panes.delete(state.pane))
}

/** Turns the panes that are linked to this one. They stay silent: only the pane that was turned reads. */
export function turnLinkedPanes(state: ReaderState) {
  for (const { pane, page } of linkedPages(state.pane, state.currentPage, common.split, common.splitlink)) {
    const other = panes.get(pane)
    if (other && other.state.currentPage !== page) other.turnTo(page)
  }
}

/** Makes every pane enter a page anew after the pages were edited: its own, or the one that the given pane shows. */
export function turnAllPanes(leader?: PaneName) {
  const page = leader && panes.get(leader)?.state.currentPage
  for (const { state, turnTo } of panes.values()) turnTo(page ?? state.currentPage)
}
