import { onScopeDispose } from 'vue'
import { onBeforeRouteLeave } from 'vue-router'
import { ask } from '../kit/messages'
import type { Design } from './design'

/** Whoever leaves the designer, by whatever way, takes nothing unsaved along. */
export function saveOnLeaving(design: Design) {
  onBeforeRouteLeave(async () => (await design.save()) || (await ask('页面上的改动还没有保存，确认要离开吗？')) === 'yes')

  const listening = new AbortController()
  const { signal } = listening
  document.addEventListener('visibilitychange', () => document.hidden && void design.save(), { signal })
  // A browser that is about to forget everything asks first; by the time it is answered all is stored.
  const unload = (event: BeforeUnloadEvent) => {
    if (design.isSaved()) return
    event.preventDefault()
    void design.save()
  }
  window.addEventListener('beforeunload', unload, { signal })
  onScopeDispose(() => listening.abort())
}
