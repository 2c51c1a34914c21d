import './dialogDrag.css'
import { dialogBehaviour } from './dialogBehaviour'
import { followPointer } from './followPointer'

/** The part of a move that keeps a span within its room. One longer than the room shows at least its beginning. */
export const inside = (start: number, length: number, room: number, move: number) =>
  Math.max(-start, Math.min(move, length > room ? 0 : room - start - length))

/** Where a dialog stands now; what is answered moves it from there, as far as the window reaches. */
function grab(dialog: HTMLElement) {
  const room = dialog.parentElement!
  const [left = 0, top = 0] = dialog.style.translate.split(' ').filter(Boolean).map(Number.parseFloat)
  return (x: number, y: number) => {
    const right = inside(dialog.offsetLeft + left, dialog.offsetWidth, room.clientWidth, x)
    const down = inside(dialog.offsetTop + top, dialog.offsetHeight, room.clientHeight, y)
    dialog.style.translate = `${left + right}px ${top + down}px`
  }
}

/** `v-dialog-drag`: the dialog is dragged by its title bar, and stays in the window. */
export const vDialogDrag = dialogBehaviour((dialog, titleBar, signal) => {
  followPointer(titleBar, () => grab(dialog), signal)

  // The window was turned, or the dialog has grown. Hidden, it has no place.
  const sizes = new ResizeObserver(() => dialog.offsetParent && grab(dialog)(0, 0))
  sizes.observe(dialog)
  sizes.observe(dialog.parentElement!)
  signal.addEventListener('abort', () => sizes.disconnect())
})
