import { onScopeDispose } from 'vue'
import type { Item0 } from '../../records/item0'
import { haveOpendialog } from '../core/rootWindow'
import { notifyWarning } from '../kit/messages'
import type { Design } from './design'

interface Hands {
  /** pixels, or steps of the grid */
  nudge(x: number, y: number): void
  copy(element: Item0): void
  paste(): void
}

const arrows: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** Texts and controls keep their own keys. */
const isTaken = ({ target }: KeyboardEvent) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || !!target.closest('input, textarea, select, video, [role=dialog], dialog'))

/** Arrows move the element in hand; it is copied and pasted from page to page. */
export function useKeys(design: Design, { nudge, copy, paste }: Hands) {
  const listening = new AbortController()

  function press(event: KeyboardEvent) {
    if (!design.Item || haveOpendialog() || isTaken(event)) return
    const { code } = event
    const command = event.ctrlKey || event.metaKey
    const arrow = command ? undefined : arrows[code]
    if (!arrow && !(command && (code === 'KeyC' || code === 'KeyV'))) return
    event.preventDefault()
    if (code === 'KeyV') return paste()
    if (!design.runItem0) return notifyWarning('请先选择一个组件')
    if (arrow) nudge(...arrow)
    else copy(design.runItem0)
  }
  document.addEventListener('keydown', press, { signal: listening.signal })
  onScopeDispose(() => listening.abort())
}
