import { onScopeDispose } from 'vue'
import { common, type PaneName } from '../core/common'
import { toggleFullscreen } from '../core/device/fullscreen'
import { haveOpendialog, rootWindow, setActivePane } from '../core/rootWindow'
import { paneNames } from '../core/split'

function activateNextPane() {
  const visible = paneNames.filter((pane) => rootWindow.panes[pane])
  void setActivePane(visible[(visible.indexOf(common.activewindow) + 1) % visible.length]!)
}

const isInControl = ({ target }: KeyboardEvent) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || !!target.closest('input, textarea, select, video, [role=dialog], dialog'))

/** Listens to the keyboard while the screen lives. Keys that go to a dialog, a form field or a video are left alone. */
export function useKeydown(listener: (event: KeyboardEvent) => unknown) {
  const onKeydown = (event: KeyboardEvent) => {
    if (!haveOpendialog() && !isInControl(event)) listener(event)
  }
  document.addEventListener('keydown', onKeydown)
  onScopeDispose(() => document.removeEventListener('keydown', onKeydown))
}

/** The browser needs its shortcuts, and the space bar where a button or link has the keyboard focus. */
const isBrowserKey = ({ target, key, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
  ctrlKey ||
  altKey ||
  metaKey ||
  (key === ' ' && target instanceof HTMLElement && target.matches('button:focus-visible, a:focus-visible'))

/** Actions by the `code` of their key. */
type KeyBindings = Partial<Record<string, () => unknown>>

/** Binds a player's keys while its pane is the active one, besides those for full screen and for the next pane. */
export function usePlayerKeys(pane: PaneName, bindings: KeyBindings) {
  const actions: KeyBindings = { F9: toggleFullscreen, KeyB: activateNextPane, Period: activateNextPane, ...bindings }
  useKeydown((event) => {
    const action = actions[event.code]
    if (!action || common.activewindow !== pane || isBrowserKey(event)) return
    event.preventDefault()
    action()
  })
}
