import './dialogResize.css'
import { h, render } from 'vue'
import IconRestore from '~icons/ph/corners-in-duotone'
import IconMaximise from '~icons/ph/corners-out-duotone'
import { dialogBehaviour } from './dialogBehaviour'
import { followPointer } from './followPointer'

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

/**
 * `v-dialog-resize`: the dialog gets a grip at its lower right corner, and a button that fills the window with it. A
 * double click on the title bar does the same.
 */
export const vDialogResize = dialogBehaviour((dialog, titleBar, signal) => {
  dialog.toggleAttribute('data-resizable', true)

  const grip = document.createElement('span')
  grip.className = 'dialog-grip'
  dialog.append(grip)
  followPointer(grip, () => stretch(dialog), signal)

  const button = document.createElement('button')
  button.type = 'button'
  button.className = 'dialog-maximise'
  titleBar.append(button)
  const draw = (maximised: boolean) => {
    button.title = button.ariaLabel = maximised ? '还原' : '最大化'
    render(h(maximised ? IconRestore : IconMaximise), button)
  }
  draw(false)

  let elsewhere = '' // where the dialog had been dragged to
  const toggle = () => {
    draw(dialog.toggleAttribute('data-maximised'))
    ;[dialog.style.translate, elsewhere] = [elsewhere, dialog.style.translate]
  }
  button.addEventListener('click', toggle)
  titleBar.addEventListener('dblclick', toggle, { signal })
})
