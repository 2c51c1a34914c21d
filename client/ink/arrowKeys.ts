import { onScopeDispose } from 'vue'
import { common } from '../core/common'

/** Keys move the box, and those that would turn the page do nothing. */
const moves: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
  PageUp: [0, 0],
  PageDown: [0, 0],
  Space: [0, 0],
}

/** Returns the limits of a box on a drawing: the user's grid, if it is on. */
export const boxLimits = () => ({ snap: common.snapToGrid ? { x: common.gridX, y: common.gridY } : undefined, minSize: 10 })

/** Moves a box by a grid step or a pixel for each arrow key, while `element` returns it and no dialog covers it. */
export function useArrowKeys(element: () => Element | null, onMove: (dx: number, dy: number) => void) {
  function onKeydown(event: KeyboardEvent) {
    const [move, box] = [moves[event.code], element()]
    const target = event.target instanceof Element ? event.target : document.body
    const isCovered = target.closest('.el-overlay')?.contains(box) === false
    const inputs = 'input:not([type=radio]), textarea, select'
    const controls = event.code === 'Space' ? 'input, textarea, select, button' : `${inputs}, [role=slider]`
    if (!move || !box || isCovered || target.closest(controls)) return
    event.preventDefault()
    event.stopPropagation()
    const { x, y } = boxLimits().snap ?? { x: 1, y: 1 }
    onMove(move[0] * x, move[1] * y)
  }
  addEventListener('keydown', onKeydown, true)
  onScopeDispose(() => removeEventListener('keydown', onKeydown, true))
}
