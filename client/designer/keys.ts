import type { Item0 } from '../../records/item0'
import { notifyWarning } from '../kit/messages'
import { useKeydown } from '../play/keys'
import type { Design } from './design'

interface Actions {
  /** Moves the selection by pixels, or by steps of the grid. Without one it scrolls the page. Returns false if there is none. */
  nudge(x: number, y: number): boolean
  copy(element: Item0): void
  paste(): void
}

const arrows: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** Binds the arrow keys to move the selected element, and the copy and paste shortcuts. */
export function useKeys(design: Design, { nudge, copy, paste }: Actions) {
  useKeydown((event) => {
    if (!design.Item) return
    const { code } = event
    const command = event.ctrlKey || event.metaKey
    const arrow = command ? undefined : arrows[code]
    if (!arrow && !(command && (code === 'KeyC' || code === 'KeyV'))) return
    if (command || nudge(...arrow!)) event.preventDefault()
    if (code === 'KeyV') return paste()
    if (!design.runItem0) return notifyWarning('请先选择一个组件')
    if (command) copy(design.runItem0)
  })
}
