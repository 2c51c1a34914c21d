import { isAxiosError } from 'axios'
import { inject, type InjectionKey, onMounted, onScopeDispose, provide, ref } from 'vue'

const key: InjectionKey<{ value: boolean }> = Symbol('screenFailed')

/** Returns the flag that the screen inside a pane sets when its `onScreenLoad` gets no reply. */
export function provideScreenFailed() {
  const failed = ref(false)
  provide(key, failed)
  return failed
}

/** Loads, once mounted, what a screen is of no use without. If no reply comes, its pane offers to open the screen again. */
export function onScreenLoad(load: () => Promise<unknown>) {
  let failed = inject(key, undefined)
  // A failure that arrives after the screen was left doesn't concern the next one.
  onScopeDispose(() => (failed = undefined))
  onMounted(() =>
    load().catch((error: unknown) => {
      if (failed && isAxiosError(error)) failed.value = true
      throw error
    }),
  )
}
