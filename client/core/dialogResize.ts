import './dialogResize.css'
import { h, type ObjectDirective, render } from 'vue'
import IconRestore from '~icons/ph/corners-in-duotone'
import IconMaximise from '~icons/ph/corners-out-duotone'
import { follow } from './follow'

const smallest = { width: 320, height: 200 }

/** Takes the size of a dialog; what is answered changes it, its upper left corner staying where it is. */
function stretch(dialog: HTMLElement) {
  const { offsetWidth, offsetHeight } = dialog
  const edge = dialog.getBoundingClientRect()
  // Dialogs are centred: without a margin of its own this one would grow to both sides.
  dialog.style.marginLeft = `${dialog.offsetLeft}px`
  return (x: number, y: number) => {
    const width = Math.min(offsetWidth + x, window.innerWidth - edge.left)
    const height = Math.min(offsetHeight + y, window.innerHeight - edge.top)
    dialog.style.width = `${Math.max(smallest.width, width)}px`
    dialog.style.height = `${Math.max(smallest.height, height)}px`
  }
}

const ends = new WeakMap<Element, AbortController>()

/**
 * On anything inside a dialog, `v-dialog-resize` gives the dialog a grip at its lower right corner and a button that
 * fills the window with it. A double click on the title bar does the same.
 */
export const vDialogResize: ObjectDirective<HTMLElement> = {
  mounted(element) {
    const dialog = element.closest<HTMLElement>('.el-dialog')!
    const bar = dialog.querySelector<HTMLElement>('.el-dialog__header')!
    const end = new AbortController()
    ends.set(element, end)
    dialog.toggleAttribute('data-resizable', true)

    const grip = document.createElement('span')
    grip.className = 'dialog-grip'
    dialog.append(grip)
    follow(grip, () => stretch(dialog), end.signal)

    const button = document.createElement('button')
    button.type = 'button'
    button.className = 'dialog-maximise'
    bar.append(button)
    const label = (maximised: boolean) => {
      button.title = button.ariaLabel = maximised ? '还原' : '最大化'
      render(h(maximised ? IconRestore : IconMaximise), button)
    }
    label(false)

    let elsewhere = '' // where the dialog had been dragged to
    const toggle = () => {
      label(dialog.toggleAttribute('data-maximised'))
      ;[dialog.style.translate, elsewhere] = [elsewhere, dialog.style.translate]
    }
    button.addEventListener('click', toggle)
    bar.addEventListener('dblclick', toggle, { signal: end.signal })
  },
  unmounted: (element) => ends.get(element)?.abort(),
}
