import './dialogDrag.css'
import type { ObjectDirective } from 'vue'
import { follow } from './follow'

/** The part of a move that keeps a span within its room. One longer than the room shows at least its beginning. */
export const inside = (start: number, length: number, room: number, move: number) =>
  Math.max(-start, Math.min(move, length > room ? 0 : room - start - length))

/** Where a dialog stands now; what is answered moves it from there, as far as the window reaches. */
function grab(dialog: HTMLElement) {
  const room = dialog.parentElement!
  const [left, top] = [...dialog.style.translate.split(' ').map(Number.parseFloat), 0, 0].map((moved) => moved || 0) as [
    number,
    number,
  ]
  const right = (x: number) => left + inside(dialog.offsetLeft + left, dialog.offsetWidth, room.clientWidth, x)
  const down = (y: number) => top + inside(dialog.offsetTop + top, dialog.offsetHeight, room.clientHeight, y)
  return (x: number, y: number) => {
    dialog.style.translate = `${right(x)}px ${down(y)}px`
  }
}

const ends = new WeakMap<Element, AbortController>()

/** On anything inside a dialog, `v-dialog-drag` lets the dialog be dragged by its title bar, and keeps it in the window. */
export const vDialogDrag: ObjectDirective<HTMLElement> = {
  mounted(element) {
    const dialog = element.closest<HTMLElement>('.el-dialog')!
    const end = new AbortController()
    ends.set(element, end)
    follow(dialog.querySelector<HTMLElement>('.el-dialog__header')!, () => grab(dialog), end.signal)

    // The window was turned, or the dialog has grown. Hidden, it has no place.
    const sizes = new ResizeObserver(() => dialog.offsetParent && grab(dialog)(0, 0))
    sizes.observe(dialog)
    sizes.observe(dialog.parentElement!)
    end.signal.addEventListener('abort', () => sizes.disconnect())
  },
  unmounted: (element) => ends.get(element)?.abort(),
}
