import { haveOpendialog } from '../core/rootWindow'
import { onPlayer } from './screens'

const textFields = 'select, textarea, input:not([type=range], [type=radio], [type=checkbox])'

/**
 * Hands a key that is pressed inside the play settings to the player behind them, so that a presenter's remote goes on
 * turning pages. Text fields keep all their keys, other controls the space bar. On no screen does an arrow move a slider.
 */
export function passKeyToPlayer(event: KeyboardEvent) {
  const target = event.target as Element
  if (haveOpendialog() || target.matches(textFields)) return
  if (['Tab', 'Enter', 'Escape'].includes(event.key) || (event.key === ' ' && target.matches('button, input:not([type=range])')))
    return
  const isTaken = onPlayer() && !document.dispatchEvent(new KeyboardEvent('keydown', event))
  if (!isTaken && !event.key.startsWith('Arrow')) return
  event.preventDefault()
  event.stopPropagation()
}
