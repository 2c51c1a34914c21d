import { inject, type InjectionKey, onScopeDispose, provide } from 'vue'
import { common, type PaneName } from './common'
import { type PaneScreen, rootWindow } from './rootWindow'

const key: InjectionKey<PaneName> = Symbol('pane')

/** Gives the screen inside a pane the name of that pane. */
export const providePane = (name: PaneName) => provide(key, name)

/**
 * Registers a screen with the window until it is unmounted, and returns the name of its pane. Values that change are
 * passed as getters: `usePane({ myself: 'dict', get pvData() { return pvData.value } })`.
 */
export function usePane(screen: PaneScreen): PaneName {
  const pane = inject(key, 'mainwindow')
  rootWindow.panes[pane] = screen
  onScopeDispose(() => {
    // The next screen may have registered before this one is unmounted.
    if (rootWindow.panes[pane] !== screen) return
    delete rootWindow.panes[pane]
    if (common.activewindow === pane) common.activewindow = 'mainwindow'
  })
  return pane
}
