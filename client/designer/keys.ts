import { onScopeDispose } from 'vue'
import { haveOpendialog } from '../core/rootWindow'
import { warn } from '../kit/messages'
import type { Design } from './design'

interface Hands {
  /** pixels, or steps of the grid */
  nudge(x: number, y: number): void
  copy(): void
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
    const command = event.ctrlKey || event.metaKey
    const arrow = arrows[event.code]
    const act =
      command && event.code === 'KeyV'
        ? paste
        : command && event.code === 'KeyC'
          ? copy
          : arrow && !command
            ? () => nudge(...arrow)
            : undefined
    if (!act) return
    event.preventDefault()
    if (!design.runItem0 && act !== paste) return warn('请先选择一个组件')
    act()
  }
  document.addEventListener('keydown', press, { signal: listening.signal })
  onScopeDispose(() => listening.abort())
}
