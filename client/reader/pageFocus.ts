import { type Ref, watch } from 'vue'

/**
 * Keeps the keyboard focus on the page, so that its answers are never far. `changes` names what moves or hides elements, by which
 * they lose the focus.
 */
export function usePageFocus(page: Readonly<Ref<HTMLElement | null>>, changes: () => unknown) {
  let last: HTMLElement | undefined
  const isFree = () => document.activeElement === document.body

  watch(
    changes,
    () => {
      if (!last || !isFree()) return
      // One that is hidden for a moment takes no focus, and gets it later.
      if (last.isConnected) last.focus({ preventScroll: true })
      else page.value?.focus({ preventScroll: true })
    },
    { flush: 'post' },
  )

  return {
    focused: ({ target }: FocusEvent) => (last = target as HTMLElement),
    /** A page that turns takes the focus, unless somebody is using something else. */
    take() {
      if (isFree() || page.value?.closest('.reading-page')!.contains(document.activeElement))
        page.value?.focus({ preventScroll: true })
    },
  }
}
