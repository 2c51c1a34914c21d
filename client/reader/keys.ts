/*
 * Lets the keyboard turn pages, take steps, switch panes and toggle full screen. A listener on the
 * document looks each key up by its code and acts only while its reader's pane is the active one,
 * until the surrounding Vue scope ends.
 */
import { onScopeDispose } from 'vue'
import { common, type PaneName } from '../core/common'
import { toggleFullscreen } from '../core/device/fullscreen'
import { haveOpendialog, rootWindow, setActivePane } from '../core/rootWindow'
import type { Reader } from './engine/types'

const panes: PaneName[] = ['mainwindow', 'mainwindow1', 'mainwindow2']

function nextPane() {
  const shown = panes.filter((pane) => rootWindow.panes[pane])
  // Wraps around: with the first and third panes shown, the third leads back to the first. An
  // active pane that isn't shown has index -1, so the first shown one follows.
  void setActivePane(shown[(shown.indexOf(common.activewindow) + 1) % shown.length]!)
}

/** Keys that somebody else needs: text is typed, a dialog is answered, buttons reached by keyboard are pressed. */
const isTaken = ({ target, key, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
  ctrlKey ||
  altKey ||
  metaKey ||
  (target instanceof HTMLElement &&
    (target.isContentEditable ||
      !!target.closest('input, textarea, select, video, [role=dialog]') ||
      (key === ' ' && target.matches('button:focus-visible, a:focus-visible'))))

/** The keys of the active pane, as long as no dialog is open. */
export function useKeys(reader: Reader, steps: { forword0(): void; back0(): void }) {
  const actions: Partial<Record<string, () => unknown>> = {
    F9: toggleFullscreen,
    KeyB: nextPane,
    Period: nextPane,
    ArrowRight: steps.forword0,
    ArrowLeft: steps.back0,
    // `true` marks the turn as asked for, so a page set to repeat is left at once.
    PageDown: () => reader.forword1(true),
    Space: () => reader.forword1(true),
    PageUp: () => reader.back1(),
  }
  const listening = new AbortController()
  const press = (event: KeyboardEvent) => {
    const action = actions[event.code]
    if (!action || common.activewindow !== reader.state.pane || haveOpendialog() || isTaken(event)) return
    // Comes after the checks, so a key that isn't acted on keeps its browser default.
    event.preventDefault()
    action()
  }
  document.addEventListener('keydown', press, { signal: listening.signal })
  onScopeDispose(() => listening.abort())
}
