import type { ObjectDirective } from 'vue'

/** A directive that stands on anything inside a dialog and gives the dialog itself a behaviour. `false` leaves it out. */
export function dialogBehaviour(behave: (dialog: HTMLElement, titleBar: HTMLElement, signal: AbortSignal) => void) {
  const ends = new WeakMap<Element, AbortController>()
  const directive: ObjectDirective<HTMLElement, boolean | void> = {
    mounted(element, { value }) {
      if (value === false) return
      const dialog = element.closest<HTMLElement>('.el-dialog')!
      const end = new AbortController()
      ends.set(element, end)
      behave(dialog, dialog.querySelector<HTMLElement>('.el-dialog__header')!, end.signal)
    },
    unmounted: (element) => ends.get(element)?.abort(),
  }
  return directive
}
