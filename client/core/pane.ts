import { inject, type InjectionKey, onScopeDispose, provide } from 'vue'
import { common, type PaneName } from './common'
import { type PaneScreen, rootWindow } from './rootWindow'

const key: InjectionKey<PaneName> = Symbol('pane')

/** The window names the pane that it draws around a screen. */
export const providePane = (name: PaneName) => provide(key, name)

/**
 * A screen announces itself to the window and leaves with its component. What changes is given as a getter:
 * `usePane({ myself: 'dict', get pvData() { return pvData.value } })`. Answers the name of its pane.
 */
export function usePane(screen: PaneScreen): PaneName {
  const pane = inject(key, 'mainwindow')
  rootWindow.panes[pane] = screen
  onScopeDispose(() => {
    // The next screen may have announced itself before this one has left.
    if (rootWindow.panes[pane] !== screen) return
    delete rootWindow.panes[pane]
    if (common.activewindow === pane) common.activewindow = 'mainwindow'
  })
  return pane
}
