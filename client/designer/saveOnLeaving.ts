import { onScopeDispose } from 'vue'
import { beforeLeaving } from '../kit/leaving'
import { ask } from '../kit/messages'
import type { Design } from './design'

/** Saves moved elements when the route changes, the tab is hidden or the window closes. */
export function saveOnLeaving(design: Design) {
  beforeLeaving(async () => (await design.save()) || (await ask('页面上的改动还没有保存，确认要离开吗？')) === 'yes')

  const listening = new AbortController()
  const { signal } = listening
  document.addEventListener('visibilitychange', () => document.hidden && void design.save(), { signal })
  // The browser asks before unloading, which gives the save time to finish.
  const unload = (event: BeforeUnloadEvent) => {
    if (design.isSaved()) return
    event.preventDefault()
    void design.save()
  }
  window.addEventListener('beforeunload', unload, { signal })
  onScopeDispose(() => listening.abort())
}
