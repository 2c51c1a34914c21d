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

/** Makes every pane enter its page anew, after the pages were edited. */
export function turnAllPanes() {
  for (const { state, turnTo } of panes.values()) turnTo(state.currentPage)
}

/** Turns every pane to the page of the main one, or to the page that its link gives. */
export function followMainPane() {
  const main = panes.get('mainwindow')!
  const page = main.state.currentPage
  // The main pane comes last, since turning a linked pane turns it too.
  for (const { turnTo } of [...panes.values(), main]) turnTo(page)
  turnLinkedPanes(main.state)
}
