import { onScopeDispose } from 'vue'
import { stopPanes } from '../core/rootWindow'
import { beforeLeaving } from '../kit/leaving'
import { ask } from '../kit/messages'

interface Work {
  isUnsaved(): boolean
  /** Saves the work, shows the outcome, and returns whether it succeeded. */
  save(): Promise<boolean>
}

/**
 * Asks before a player drops what a child has written, drawn or answered: when the screen is left or the window closes.
 * Returns the question for the other ways to lose it. It resolves to whether to go on.
 */
export function keepUnsavedWork({ isUnsaved, save }: Work) {
  async function mayDrop() {
    if (!isUnsaved()) return true
    const decision = await ask('这一课写的、画的和答的还没有保存，要先保存吗？', { yes: '保存', no: '不保存' })
    return decision === 'yes' ? save() : decision === 'no'
  }
  beforeLeaving(() => {
    if (isUnsaved()) stopPanes()
    return mayDrop()
  })

  const listening = new AbortController()
  addEventListener('beforeunload', (event) => isUnsaved() && event.preventDefault(), { signal: listening.signal })
  onScopeDispose(() => listening.abort())
  return mayDrop
}
