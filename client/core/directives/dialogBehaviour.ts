import type { ObjectDirective } from 'vue'

/** Creates a directive that is put on any element inside a dialog and acts on the dialog. The value `false` disables it. */
export function dialogBehaviour(attach: (dialog: HTMLElement, titleBar: HTMLElement, signal: AbortSignal) => void) {
  const controllers = new WeakMap<Element, AbortController>()
  const directive: ObjectDirective<HTMLElement, boolean | void> = {
    mounted(element, { value }) {
      if (value === false) return
      const dialog = element.closest<HTMLElement>('.el-dialog')!
      const controller = new AbortController()
      controllers.set(element, controller)
      attach(dialog, dialog.querySelector<HTMLElement>('.el-dialog__header')!, controller.signal)
    },
    unmounted: (element) => controllers.get(element)?.abort(),
  }
  return directive
}
