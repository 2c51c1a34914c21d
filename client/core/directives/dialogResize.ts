import './dialogResize.css'
import { h, render } from 'vue'
import IconRestore from '~icons/ph/corners-in-duotone'
import IconMaximise from '~icons/ph/corners-out-duotone'
import { dialogBehaviour } from './dialogBehaviour'
import { followPointer } from './followPointer'

const minSize = { width: 320, height: 200 }

/** Measures a dialog and returns the move handler that resizes it with its upper left corner fixed. */
function beginResize(dialog: HTMLElement) {
  const { offsetWidth, offsetHeight } = dialog
  const edge = dialog.getBoundingClientRect()
  // Dialogs are centred: without a margin of its own this one would grow to both sides.
  dialog.style.marginLeft = `${dialog.offsetLeft}px`
  return (x: number, y: number) => {
    const width = Math.min(offsetWidth + x, window.innerWidth - edge.left)
    const height = Math.min(offsetHeight + y, window.innerHeight - edge.top)
    dialog.style.width = `${Math.max(minSize.width, width)}px`
    dialog.style.height = `${Math.max(minSize.height, height)}px`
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
  followPointer(grip, () => beginResize(dialog), signal)

  const button = document.createElement('button')
  button.type = 'button'
  button.className = 'dialog-maximise'
  titleBar.append(button)
  const renderButton = (maximised: boolean) => {
    button.title = button.ariaLabel = maximised ? '还原' : '最大化'
    render(h(maximised ? IconRestore : IconMaximise), button)
  }
  renderButton(false)

  let savedTranslate = '' // where the dialog had been dragged to
  const toggle = () => {
    renderButton(dialog.toggleAttribute('data-maximised'))
    ;[dialog.style.translate, savedTranslate] = [savedTranslate, dialog.style.translate]
  }
  button.addEventListener('click', toggle)
  titleBar.addEventListener('dblclick', toggle, { signal })
})
