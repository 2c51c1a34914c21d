import { clamp } from '../../../records/clamp'
import './dialogDrag.css'
import { dialogBehaviour } from './dialogBehaviour'
import { followPointer } from './followPointer'

/** Limits a move so that a span stays in its container. A span longer than the container keeps its start visible. */
export const clampMove = (start: number, length: number, container: number, move: number) =>
  clamp(move, -start, length > container ? 0 : container - start - length)

/** Measures a dialog and returns the move handler that drags it within the window. */
function beginDrag(dialog: HTMLElement) {
  const container = dialog.parentElement!
  const [left = 0, top = 0] = dialog.style.translate.split(' ').filter(Boolean).map(Number.parseFloat)
  return (x: number, y: number) => {
    const right = clampMove(dialog.offsetLeft + left, dialog.offsetWidth, container.clientWidth, x)
    const down = clampMove(dialog.offsetTop + top, dialog.offsetHeight, container.clientHeight, y)
    dialog.style.translate = `${left + right}px ${top + down}px`
  }
}

/** `v-dialog-drag`: the dialog is dragged by its title bar, and stays in the window. */
export const vDialogDrag = dialogBehaviour((dialog, titleBar, signal) => {
  followPointer(titleBar, () => beginDrag(dialog), signal)

  // The dialog is moved back into the window when either changes size. A hidden dialog has no position.
  const observer = new ResizeObserver(() => dialog.offsetParent && beginDrag(dialog)(0, 0))
  observer.observe(dialog)
  observer.observe(dialog.parentElement!)
  signal.addEventListener('abort', () => observer.disconnect())
})
